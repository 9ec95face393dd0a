import { type InletBot, type InletKind, slackCreateUrl } from "../../app/inlets.ts";
import { useOps } from "../../app/store/store.ts";
import { useActing } from "../kit/acting.ts";
import { Button } from "../kit/Button.tsx";
import { Field } from "../kit/Field.tsx";
import { Form } from "../kit/Form.tsx";
import { open } from "../kit/outside.ts";
import { CloseButton, Sheet, SheetFrame } from "../kit/Sheet.tsx";
import { useWords } from "../kit/words.ts";
import { take } from "../kit/writing.ts";
import styles from "./InletSheet.module.css";

interface InletSheetProps {
  bot: InletBot;
  kind: InletKind;
  onClose(): void;
  /** `reloading`: the gateway starts anew first. */
  onDone(reloading: boolean): void;
}

/** Leads through making an app at a chat service, and takes in its tokens. */
export const InletSheet = (props: InletSheetProps) => (
  <Sheet label={`把「${props.bot.name}」接进 ${props.kind.name}`} onClose={props.onClose}>
    <SheetFrame width={480}>
      <Tokens {...props} />
    </SheetFrame>
  </Sheet>
);

function Tokens({ bot, kind, onDone }: InletSheetProps) {
  const store = useOps();
  const [values, setValues, forget] = useWords<Readonly<Record<string, string>>>(
    `inlet ${bot.id} ${kind.id}`,
    {},
  );
  const acting = useActing();
  const { busy, problem, act } = acting;
  const { id, name, fields, steps, reach } = kind;
  const whole = fields.every(({ key }) => values[key]?.trim());

  const connect = () =>
    act(
      "connect",
      async () => {
        const { reloading } = await store.connectInlet(bot, kind, values);
        forget(values);
        return reloading;
      },
      onDone,
    );

  return (
    <Form className={styles.form} acting={acting} onSubmit={() => whole && void connect()}>
      <h1>
        把「{bot.name}」接进 {name}
      </h1>
      <p>
        接上之后，大家在 {name} 里就能把活交给它：{reach}
        。它在那边和在这里是同一个 Bot，记得同样的事，用同样的工具。私信要你先在这里批准一次。
      </p>
      <ol>
        {steps.map((step) => {
          const [before, address, after] = step.split(/(https:\S+)/);
          return (
            <li key={step}>
              {before}
              {address && (
                <a href={address} target="_blank" rel="noreferrer">
                  {address}
                </a>
              )}
              {after}
            </li>
          );
        })}
      </ol>
      {id === "slack" && (
        <Button icon="external" onClick={() => open(slackCreateUrl(bot.name))}>
          在 Slack 里创建
        </Button>
      )}
      {fields.map(({ key, label, prefix, where }, index) => (
        <label key={key}>
          <b>{label}</b>
          <Field
            ref={index === 0 ? take : undefined}
            type="password"
            autoComplete="new-password"
            value={values[key] ?? ""}
            placeholder={prefix && `${prefix}…`}
            onChange={({ target }) => setValues((now) => ({ ...now, [key]: target.value }))}
          />
          <span>{where}</span>
        </label>
      ))}
      <p>
        {id === "slack" ? "工作区里的人在它加入的频道里" : "别人也能拉它进自己的群或服务器，在那里"} @
        它就能让它干活；动你电脑上的东西照样要你在这台 Mac 上点头。
      </p>
      {problem && (
        <p className={styles.problem} role="alert">
          {problem}
        </p>
      )}
      <div className={styles.actions}>
        <CloseButton>取消</CloseButton>
        <Button type="submit" tone="main" disabled={busy !== "" || !whole}>
          {busy ? "正在接入…" : "接入"}
        </Button>
      </div>
    </Form>
  );
}
