import { type ReactNode, useEffect, useId, useRef, useState } from "react";
import type { Approval, Decision } from "../../../shared/records.ts";
import { messageOf } from "../../../shared/scrub.ts";
import { turnable } from "../../app/model/approvals.ts";
import { Button, IconButton, WordButton } from "../kit/Button.tsx";
import { Field, toNextEmpty } from "../kit/Field.tsx";
import { Icon } from "../kit/Icon.tsx";
import { usePage } from "../kit/page.ts";
import { AccessCard } from "./Access.tsx";
import styles from "./Approval.module.css";
import {
  headOf,
  lastingOf,
  leftText,
  questionOf,
  refuses,
  rightsLink,
  sends,
  wholeApp,
} from "./approvals.ts";
import { type Kept, useKept } from "./kept.ts";
import { Exact } from "./parts/Exact.tsx";
import { Frame } from "./parts/Frame.tsx";
import { SystemRows } from "./SystemRows.tsx";
import { useRowSettled } from "./settled.ts";
import { unfold } from "./unread.ts";

export interface ApprovalCardProps {
  approval: Approval;
  /** The Bot that waits. */
  bot: { name: string; busy: boolean };
  onDecide(decision: Decision): void;
}

/** Something that a Bot may do only once the person has said so. */
export function ApprovalCard(props: ApprovalCardProps): ReactNode {
  const { access, expiresAt } = props.approval;
  const left = useLeft(expiresAt);
  const settled = useRowSettled(props.approval);
  return access ? (
    <AccessCard access={access} left={left} settled={settled} {...props} />
  ) : (
    <PlainApproval left={left} settled={settled} {...props} />
  );
}

export interface Timing {
  /** Milliseconds until nobody waits for an answer. */
  left: number;
  /** It has been there long enough to be meant. */
  settled: boolean;
}

/** The time left, told each second. */
function useLeft(expiresAt: number): number {
  const [now, setNow] = useState(Date.now);
  const over = expiresAt <= now;
  useEffect(() => {
    if (over) return;
    const timer = setInterval(() => setNow(Date.now()), 1000);
    return () => clearInterval(timer);
  }, [over]);
  return Math.max(0, expiresAt - now);
}

type Login = NonNullable<Decision["values"]>;

const noLogin: Login = { label: "", username: "", password: "" };

function PlainApproval({ approval, bot, left, settled, ...props }: ApprovalCardProps & Timing) {
  const onDecide = (decision: Decision) => {
    if (refuses(decision) || !unfold([approval])) props.onDecide(decision);
  };
  const { category, system = [], systemOnly, candidates, form, mustAsk, code, detail, reason } = approval;
  const [granted, setGranted] = useState(system.length === 0);
  const [choice, setChoice] = useState(candidates?.[0]?.id);
  const typed = useKept(form ?? approval, noLogin);
  const [login, setLogin] = typed;
  const late = useLate(approval, typed, () => props.onDecide({ decision: "deny" }));
  const group = useId();
  const open = left > 0;
  const ready = granted && (form ? login.password.trim() !== "" : !candidates || choice !== undefined);
  const whole = wholeApp(approval);
  const lasting = lastingOf(approval);

  const answer = useRef(onDecide);
  answer.current = onDecide;
  /** Where nothing but the rights was missing, they are the answer. */
  const itself = systemOnly && granted && open;
  useEffect(() => {
    if (itself) answer.current({ decision: "once" });
  }, [itself]);
  const agree = () =>
    onDecide(
      whole
        ? { decision: "turn" }
        : { decision: "once", ...(choice !== undefined && { choice }), ...(form && { values: login }) },
    );
  const allow = late.save ?? agree;

  return (
    <Frame label="等你批准">
      <header className={styles.head}>
        <Icon name="monitor" size={14} />
        {headOf(category)}
        <IconButton
          name="close"
          size={24}
          iconSize={13}
          label="拒绝一次"
          aria-disabled={!settled || undefined}
          onClick={() => settled && onDecide({ decision: "deny" })}
        />
      </header>
      <div role="alert">
        <h3 className={styles.question}>{questionOf(approval)}</h3>
      </div>
      <Scope approval={approval} />
      {system.length > 0 && <SystemRows needs={system} live={open} onReady={setGranted} />}
      {code && detail && <p className={styles.small}>{detail}</p>}
      {reason && <p className={styles.reason}>{reason}</p>}
      {candidates && (
        <fieldset className={styles.choices} aria-label="用哪一条">
          {candidates.map(({ id, label, hint }) => (
            <label key={id}>
              <input type="radio" name={group} checked={id === choice} onChange={() => setChoice(id)} />
              {label}
              <span>{hint}</span>
            </label>
          ))}
        </fieldset>
      )}
      {form && (
        <form
          className={styles.login}
          onKeyDown={toNextEmpty}
          onSubmit={(event) => {
            event.preventDefault();
            if (ready && (open || late.save) && settled) allow();
          }}
        >
          <Field
            aria-label="名字"
            value={login.label}
            placeholder={`名字（默认 ${form.site}）`}
            onChange={({ target }) => setLogin({ ...login, label: target.value })}
          />
          <Field
            aria-label="用户名或邮箱"
            value={login.username}
            placeholder="用户名或邮箱"
            onChange={({ target }) => setLogin({ ...login, username: target.value })}
          />
          <Field
            type="password"
            autoComplete="new-password"
            aria-label="密码"
            value={login.password}
            placeholder="密码"
            onChange={({ target }) => setLogin({ ...login, password: target.value })}
          />
          <p className={styles.small}>密码只存在这台电脑的钥匙串里，Bot 看不到。</p>
          <input type="submit" hidden />
        </form>
      )}
      <footer className={styles.actions}>
        <span className={styles.left} role={late.told && "status"}>
          {late.told ?? leftText(left)}
        </span>
        {lasting && (
          <Button
            size={28}
            tone="bare"
            early={!settled}
            title={
              lasting.decision === "always" && approval.plugin
                ? "以后这个工具直接用，不再问；可以在连接应用里改回来"
                : undefined
            }
            onClick={() => onDecide({ decision: lasting.decision })}
          >
            {lasting.label}
          </Button>
        )}
        {!whole && turnable(approval) && approval.sessionKey !== undefined && bot.busy && (
          <Button
            size={28}
            disabled={!open}
            early={!settled}
            title="这一轮里同类操作不再问，这一轮结束就失效"
            onClick={() => onDecide({ decision: "turn" })}
          >
            这一轮都允许
          </Button>
        )}
        <Button
          size={28}
          tone="main"
          disabled={!ready || !(open || late.save)}
          early={!settled}
          onClick={allow}
        >
          {form ? "存进保险库" : candidates ? "填入一次" : whole ? "允许" : "允许一次"}
        </Button>
      </footer>
      {mustAsk && !form && lasting?.decision !== "always" && (
        <p className={styles.small}>这类操作每次都会问你，不能设成免问。</p>
      )}
    </Frame>
  );
}

/** After its time, a login that the person has begun to type can still be kept by themselves; an empty form goes. */
function useLate({ lapsed, form }: Approval, [login, setLogin]: Kept<Login>, leave: () => void) {
  const { host } = usePage();
  const [told, setTold] = useState("Bot 已经不等了，你照样可以存");
  const now = useRef({ login, leave });
  now.current = { login, leave };
  useEffect(() => {
    const { login, leave } = now.current;
    if (lapsed && !Object.values(login).some(Boolean)) leave();
  }, [lapsed]);
  if (!lapsed || !form) return {};
  return {
    told,
    async save() {
      const { label, ...values } = login;
      try {
        await host.vaultPut({ kind: "login", label: label || form.site, site: form.site, values });
        setLogin(noLogin);
        setTold("已经存进保险库");
      } catch (error) {
        setTold(`没存成：${messageOf(error)}`);
      }
    },
  };
}

/** What stands below their question is what the Bot says that it wants. */
const purposeful = new Set(["vault.use", "screen.control"]);

/** Why it asks, with the ways to change that, and what exactly it wants to do. */
function Scope({ approval }: { approval: Approval }) {
  const { id, pause, plugin, settings, code, detail, remark, exec } = approval;
  const { follow } = usePage();
  const [shown, setShown] = useState({ code: sends(approval), remark: false });
  const turn = (what: keyof typeof shown) => setShown({ ...shown, [what]: !shown[what] });
  const rights = rightsLink(approval);
  const text = code ?? (exec ? undefined : detail);
  return (
    <>
      <p className={styles.scope}>
        <span>
          {pause ? `停下来是因为：${pause}` : "这台 Mac · 所有 Bot 共用这个设置，随时可以在设置里改"}
        </span>
        {pause && rights && <WordButton onClick={() => follow(rights)}>改权限</WordButton>}
        {pause && settings && (
          <WordButton onClick={() => follow(`halvexbot://settings?id=${encodeURIComponent(settings)}`)}>
            去改
          </WordButton>
        )}
        {plugin && code && (
          <WordButton aria-expanded={shown.code} onClick={() => turn("code")}>
            {shown.code ? "收起参数" : "看参数"}
          </WordButton>
        )}
        {remark && (
          <WordButton aria-expanded={shown.remark} onClick={() => turn("remark")}>
            {shown.remark ? "收起审查原话" : "看审查原话"}
          </WordButton>
        )}
      </p>
      {shown.remark && <p className={styles.small}>{remark}</p>}
      {text && purposeful.has(approval.command) && <p className={styles.small}>Bot 说它要用来：</p>}
      {text && (!plugin || shown.code) && <Exact card={id} text={text} />}
    </>
  );
}
