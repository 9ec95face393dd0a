import { string } from "../../../shared/read.ts";
import { connected, loadDirectory } from "../../app/connectors.ts";
import { useRemote } from "../../app/surroundings/remote.ts";
import { useActing } from "../kit/acting.ts";
import { Button } from "../kit/Button.tsx";
import { Field } from "../kit/Field.tsx";
import { Form } from "../kit/Form.tsx";
import { useMember, usePage } from "../kit/page.ts";
import { useWords } from "../kit/words.ts";
import { goOnInDraft } from "../kit/writing.ts";
import { useBeginning } from "./beginning.ts";
import type { CardProps } from "./card-place.ts";
import { reasonOf, saveSecret } from "./cloud.ts";
import { joined } from "./parts/card-texts.ts";
import { Actions, Frame, Head, Note } from "./parts/Frame.tsx";
import styles from "./Secure.module.css";

const unseen = "已安全保存，Bot 看不到它的值";

/** Takes a token for the Bots to work with and never to see. */
export function SecretCard({ card: { name, label, reason }, place: { live } }: CardProps<"secret">) {
  const { host } = usePage();
  const member = useMember();
  const { data } = useRemote("connectors", () => loadDirectory(host));
  // One that has run out is what the Bot asks to replace.
  const known = data?.connections.some((one) => one.id === `secret-${name}` && connected(one));
  const [value, setValue, forget] = useWords("token", "");
  const [done, setDone] = useWords("stored", "", string);
  const acting = useActing();
  const { busy, problem, act } = acting;
  const token = value.trim();
  const off = !live || member || busy !== "";
  const saved = done || (known && !busy && `${unseen}。`);

  async function save() {
    const { restarting } = await saveSecret(host, name, token).catch((error) => {
      throw reasonOf(error, "没存进去");
    });
    forget();
    setDone(
      restarting
        ? "已安全保存。云电脑正在重新加载（约 20 秒），好了 Bot 会接着做。"
        : `${unseen}，它会接着做。`,
    );
  }
  // The name alone decides who works with the token; the label may speak of another.
  const isNamed = label
    .toLowerCase()
    .split(/[^\w.-]+/)
    .includes(name);
  const title = joined(label, !isNamed && name);
  const [frame, leads] = useBeginning();
  const submit = () => {
    if (!off && token && !leads()) void act("save", save, goOnInDraft);
  };

  return (
    <Frame label={title} ref={frame}>
      <Head mark="lock" title={title} note="存好后不会再显示，也不会给 Bot 看到" />
      {reason && <Note>{reason}</Note>}
      {saved ? (
        <p role="status">{saved}</p>
      ) : (
        <Form className={styles.form} acting={acting} onSubmit={submit}>
          <Field
            type="password"
            aria-label={label}
            placeholder="粘贴到这里"
            value={value}
            readOnly={member}
            onChange={(event) => setValue(event.target.value)}
          />
          {problem && <Note tone="error">{problem}</Note>}
          <Actions>
            <Button type="submit" tone="main" disabled={off || !token}>
              {member ? "要主人来存" : busy ? "正在保存…" : live ? "安全保存" : "已过期"}
            </Button>
          </Actions>
        </Form>
      )}
    </Frame>
  );
}
