import { string } from "../../../shared/read.ts";
import type { SecureCard as Secure } from "../../app/model/cards.ts";
import { useActing } from "../kit/acting.ts";
import { Button } from "../kit/Button.tsx";
import { Field } from "../kit/Field.tsx";
import { Form } from "../kit/Form.tsx";
import { useMember, usePage } from "../kit/page.ts";
import { useWords } from "../kit/words.ts";
import { goOnInDraft } from "../kit/writing.ts";
import { useBeginning } from "./beginning.ts";
import type { CardProps } from "./card-place.ts";
import { fillForm, reasonOf } from "./cloud.ts";
import { Actions, Frame, Head, Note } from "./parts/Frame.tsx";
import styles from "./Secure.module.css";

const titles = { login: "登录", card: "付款卡", contact: "联系信息" };

const labels: Record<string, string> = {
  username: "用户名或邮箱",
  password: "密码",
  number: "卡号",
  expiry: "有效期（MM/YY）",
  cvc: "安全码",
  holder: "持卡人",
  name: "姓名",
  phone: "电话",
  email: "邮箱",
  line1: "地址",
  line2: "地址第二行",
  city: "城市",
  region: "省 / 州",
  postal: "邮编",
  country: "国家",
};

const types: Record<string, string> = {
  password: "password",
  number: "password",
  cvc: "password",
  email: "email",
};

/** What the person types, where a page may ask for it in several fields. */
const secureInputs = ({ fields }: Secure): string[] => [
  ...new Set(
    fields.map((name) => (name.startsWith("expiry") ? "expiry" : name === "address" ? "line1" : name)),
  ),
];

const nothing = { values: {} as Record<string, string>, save: false };

/** Takes what a page of the Bot's browser asks for, and has it filled in there past the Bot. */
export function SecureCard({ card, place }: CardProps<"secure">) {
  const { host } = usePage();
  const member = useMember();
  const [{ values, save }, write, forget] = useWords("page", nothing);
  const [done, setDone] = useWords("filled", "", string);
  const acting = useActing();
  const { busy, problem, act } = acting;
  const [frame, leads] = useBeginning();

  const { live } = place;
  const title = `${titles[card.entry]} · ${card.site}`;
  const ready = Object.values(values).some((value) => value.trim() !== "");
  const off = !live || member || busy !== "";

  async function fill() {
    const filling = { bot: card.bot || place.bot, values, save };
    const { saved, reason } = await fillForm(host, card, filling).catch((error) => {
      throw reasonOf(error, "没填进去");
    });
    forget();
    setDone(
      `已填进 ${card.site}${saved ? "，也存进了保险库" : ""}。Bot 看不到你填的内容，它会接着做。${reason && ` ${reason}`}`,
    );
  }
  const submit = () => {
    if (!off && ready && !leads()) void act("fill", fill, goOnInDraft);
  };

  return (
    <Frame label={title} ref={frame}>
      <Head mark="lock" title={title} note="不会给 Bot 看到，直接填进网页" />
      {card.reason && <Note>{card.reason}</Note>}
      {done ? (
        <p role="status">{done}</p>
      ) : (
        <Form className={styles.form} data-private acting={acting} onSubmit={submit}>
          {secureInputs(card).map((key) => (
            <label key={key}>
              {Object.hasOwn(labels, key) ? labels[key] : key}
              <Field
                type={Object.hasOwn(types, key) ? types[key] : "text"}
                value={Object.hasOwn(values, key) ? values[key] : ""}
                readOnly={member}
                onChange={({ target }) =>
                  write((now) => ({ ...now, values: { ...now.values, [key]: target.value } }))
                }
              />
            </label>
          ))}
          <label className={styles.save}>
            <input
              type="checkbox"
              checked={save}
              disabled={!live || member}
              onChange={({ target }) => write((now) => ({ ...now, save: target.checked }))}
            />
            安全保存到保险库，下次直接用
          </label>
          {problem && <Note tone="error">{problem}</Note>}
          <Actions>
            <Button type="submit" tone="main" disabled={off || !ready}>
              {member ? "要主人来填" : busy ? "正在填…" : live ? "填进网页" : "已过期"}
            </Button>
          </Actions>
        </Form>
      )}
    </Frame>
  );
}
