import { type ReactNode, type RefObject, useEffect, useId, useRef, useState } from "react";
import { isOwnTalk } from "../../../shared/calls.ts";
import { toolName } from "../../../shared/local.ts";
import type { Approval, Decision } from "../../../shared/records.ts";
import { IconButton } from "../kit/Button.tsx";
import { Icon } from "../kit/Icon.tsx";
import { useWords } from "../kit/words.ts";
import { AccessCard } from "./Access.tsx";
import styles from "./Approval.module.css";
import { ApprovalAnswers } from "./ApprovalAnswers.tsx";
import { ApprovalScope } from "./ApprovalScope.tsx";
import { headOf, lastingOf, questionOf, refuses, wholeApp } from "./approvals.ts";
import { useBeginning } from "./beginning.ts";
import { LoginForm } from "./LoginForm.tsx";
import { Frame } from "./parts/Frame.tsx";
import { SystemRows } from "./SystemRows.tsx";
import { useRowSettled, useSettled } from "./settled.ts";
import { noLogin, useLateLogin } from "./typed-login.ts";
import { unfold } from "./unread.ts";

export interface ApprovalCardProps {
  approval: Approval;
  /** The Bot that waits. */
  bot: { name: string; busy: boolean };
  onDecide(decision: Decision): void;
}

/** Something that a Bot may do only once the person has said so. */
export function ApprovalCard(props: ApprovalCardProps): ReactNode {
  const { approval } = props;
  const { access, expiresAt } = approval;
  const left = useLeft(expiresAt);
  const settled = useRowSettled(approval);
  const seen = useSettled(approval);
  const [card, leads] = useBeginning();
  const onDecide = (decision: Decision) => {
    if (refuses(decision)) return props.onDecide(decision);
    const folded = unfold([approval]);
    if (!leads() && !folded) props.onDecide(decision);
  };
  const shown = { ...props, left, settled, seen, card, onDecide };
  return access ? <AccessCard access={access} {...shown} /> : <PlainApproval {...shown} />;
}

export interface Shown extends ApprovalCardProps, Timing {
  card: RefObject<HTMLElement | null>;
}

export interface Timing {
  /** Milliseconds until nobody waits for an answer. */
  left: number;
  /** It has been there long enough to be meant. */
  settled: boolean;
  /** The same for a single no, which does no harm where another card has moved away beneath it. */
  seen: boolean;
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

function PlainApproval({ approval, bot, left, settled, seen, card, onDecide }: Shown) {
  const { category, system = [], systemOnly, candidates, form, mustAsk, code, detail, reason } = approval;
  const [granted, setGranted] = useState(system.length === 0);
  const [choice, setChoice] = useWords(`choice ${approval.id}`, candidates?.[0]?.id);
  const typed = useWords(`login ${approval.id}`, noLogin);
  const [login, setLogin] = typed;
  const late = useLateLogin(approval, typed, () => onDecide({ decision: "deny" }));
  const group = useId();
  const open = left > 0;
  const ready = granted && (form ? login.password.trim() !== "" : !candidates || choice !== undefined);
  const whole = wholeApp(approval);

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
    <Frame label="等你批准" ref={card}>
      <header className={styles.head}>
        <Icon name="monitor" size={14} />
        {headOf(category)}
        {!isOwnTalk(approval.sessionKey) && <b>来自别处的对话</b>}
        <IconButton
          name="close"
          size={24}
          iconSize={13}
          label="拒绝一次"
          aria-disabled={!seen || undefined}
          onClick={() => seen && onDecide({ decision: "deny" })}
        />
      </header>
      <div role="alert">
        <h3 className={styles.question}>{questionOf(approval)}</h3>
      </div>
      <ApprovalScope approval={approval} />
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
        <LoginForm
          site={form.site}
          login={login}
          onChange={setLogin}
          onSubmit={() => {
            if (ready && (open || late.save) && settled) allow();
          }}
        />
      )}
      <ApprovalAnswers
        approval={approval}
        busy={bot.busy}
        settled={settled}
        left={left}
        late={late}
        ready={ready}
        onDecide={onDecide}
        onAllow={allow}
      />
      {mustAsk && !form && isOwnTalk(approval.sessionKey) && lastingOf(approval)?.decision !== "always" && (
        <p className={styles.small}>这类操作每次都会问你，不能设成免问。</p>
      )}
      {lastingOf(approval)?.decision === "never" && (
        <p className={styles.small}>
          「从不」管的不只是这一次：所有 Bot 以后都不能{toolName(approval.command)}
          ，要在设置的「权限」里改回来。
        </p>
      )}
    </Frame>
  );
}
