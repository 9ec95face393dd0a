import { useEffect, useLayoutEffect, useRef, useState } from "react";
import { isTerminal } from "../../../shared/local.ts";
import { nameIn, quotable } from "../../../shared/visible.ts";
import { idOf } from "../../app/model/session-keys.ts";
import { Button } from "../kit/Button.tsx";
import { approach } from "../kit/into-view.ts";
import { systemKeys } from "../kit/keyboard.ts";
import { useBot, usePage } from "../kit/page.ts";
import styles from "./Approval.module.css";
import type { ApprovalCardProps, Shown } from "./Approval.tsx";
import { bring } from "./beginning.ts";
import { Frame } from "./parts/Frame.tsx";
import { SystemRows } from "./SystemRows.tsx";

type Access = NonNullable<ApprovalCardProps["approval"]["access"]>;

/** The draft has the focus whenever nothing else does: while it is empty, the keys are the card's. */
const writing = (target: EventTarget | null): target is HTMLElement =>
  target instanceof HTMLElement &&
  target.matches("input,textarea,select,[contenteditable]:not([contenteditable=false],[data-empty])");

/** Of several cards the keys are for the first. */
const isFirst = (card: Element | null): boolean => document.querySelector("[data-access]") === card;

/** Asks whether a Bot may read and operate some apps. */
export function AccessCard({
  approval,
  access,
  left,
  settled,
  seen,
  bot,
  card,
  onDecide,
}: Shown & { access: Access }) {
  const { system = [], sessionKey = "" } = approval;
  // The card may stand in another Bot's chat when its own is not listed.
  const asks = idOf(sessionKey);
  const known = useBot(asks ?? "");
  const whose = asks === undefined ? sessionKey && bot.name : (known?.name ?? nameIn(asks));
  const name = whose || "Bot";
  const [ready, setReady] = useState(system.length === 0);
  const can = ready && settled && left > 0;
  const act = useRef({ can, seen, onDecide });
  act.current = { can, seen, onDecide };

  const [keys, setKeys] = useState(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: whenever a card comes or goes, another may be the first
  useLayoutEffect(() => setKeys(isFirst(card.current)), [settled]);

  useEffect(() => {
    const press = (event: KeyboardEvent) => {
      // What lies over the chat takes the keys, also where the card stands above it.
      const over = "[role=dialog],[role=alertdialog],[role=menu]";
      if (!isFirst(card.current) || document.querySelector(over) || card.current?.closest("[data-waiting]"))
        return;
      if (event.defaultPrevented || event.repeat || event.isComposing) return;
      const { can, seen, onDecide } = act.current;
      const allows = event.key === "Enter" && (event.metaKey || event.ctrlKey);
      // What is written stays, and goes where these keys send it.
      if (writing(event.target) && (!allows || event.target.closest("[data-mod-sends]"))) return;
      if (allows ? !can : event.key !== "Escape" || !seen) return;
      event.preventDefault();
      event.stopPropagation();
      // Whoever presses means what they see.
      if (bring(card.current!) || (allows && approach(card.current!.querySelector("footer")!))) return;
      onDecide({ decision: allows ? "once" : "deny" });
    };
    addEventListener("keydown", press, true);
    return () => removeEventListener("keydown", press, true);
  }, [card]);

  return (
    <Frame label="等你允许" ref={card} data-access="">
      <div role="alert">
        <h3 className={styles.question}>允许 {name} 使用这些 App 吗？</h3>
      </div>
      {access.reason && (
        <p className={styles.small}>
          {name} 说：<span>{access.reason}</span>
        </p>
      )}
      <ul className={styles.apps}>
        {access.apps.map((app) => (
          <li key={app.id}>
            <AppGlyph app={app} />
            <b>{app.unknown ? `「${quotable(app.name)}」` : app.name}</b>
            <span>
              {app.unknown ? "没在运行，名字是 Bot 写的" : "看和操作"}
              {isTerminal(app) && "，能在里面运行命令"}
            </span>
          </li>
        ))}
      </ul>
      {system.length > 0 && <SystemRows needs={system} live={left > 0} onReady={setReady} />}
      <p className={styles.small}>Bot 会在后台读这些 App 的窗口、替你点按钮和填字，不动你的鼠标。</p>
      {access.history && (
        <p className={styles.small}>读聊天记录要往上翻时，会接管屏幕几秒：别的窗口先收起来，翻完放回原样。</p>
      )}
      <p className={styles.small}>
        看和操作：读窗口里的内容、点按钮、填输入框，不再逐步问你。接管整个屏幕和截全屏仍会单独问。
      </p>
      <p className={styles.small}>30 分钟没用就失效。</p>
      <footer className={styles.actions}>
        <span className={styles.left} />
        <Button size={28} early={!seen} onClick={() => onDecide({ decision: "deny" })}>
          拒绝 {keys && <kbd>Esc</kbd>}
        </Button>
        <Button
          size={28}
          tone="main"
          disabled={!ready || left === 0}
          early={!settled}
          onClick={() => onDecide({ decision: "once" })}
        >
          {left > 0 ? "允许" : "已经过期了"}{" "}
          {keys && (
            <>
              <kbd>{systemKeys("⌘")}</kbd>
              <kbd>↵</kbd>
            </>
          )}
        </Button>
      </footer>
    </Frame>
  );
}

/** An app's own icon, else its first letter. */
function AppGlyph({ app: { id, name } }: { app: Access["apps"][number] }) {
  const { host } = usePage();
  const [icon, setIcon] = useState<string | null>(null);
  useEffect(() => {
    let open = true;
    const ask = (app: string) => host.appIcon(app).catch(() => null);
    void ask(id)
      .then((found) => found ?? ask(name))
      .then((found) => open && setIcon(found));
    return () => {
      open = false;
    };
  }, [host, id, name]);
  return icon ? (
    <img className={styles.icon} src={icon} alt="" />
  ) : (
    <span className={styles.icon} aria-hidden="true">
      {[...name][0]}
    </span>
  );
}
