/*
 * Draws the bars above and below the sidebar in its full, narrow and rail forms. Most buttons only
 * report a panel to open through onPanel, or the place of the account button through onAccount;
 * the parent does the opening. Folding the sidebar is different: it is written to the store as the
 * "compact" preference. What a button may do comes from the link in the store, so buttons turn on
 * and off as the connection changes.
 */
import type { MouseEvent } from "react";
import { isOwner } from "../../../shared/link.ts";
import type { OnPanel } from "../../app/panel.ts";
import { useOps, useStore } from "../../app/store/store.ts";
import { useUpdate } from "../../app/surroundings/update.ts";
import { useDevice } from "../entry/device.ts";
import { AppLogo } from "../kit/AppLogo.tsx";
import { IconButton } from "../kit/Button.tsx";
import { classes } from "../kit/classes.ts";
import { Hint } from "../kit/Hint.tsx";
import { Icon } from "../kit/Icon.tsx";
import { initials } from "../kit/initials.ts";
import { systemKeys } from "../kit/keyboard.ts";
import styles from "./Bars.module.css";

/**
 * The bars keep no panel state themselves. Those that need only one of these callbacks pick it
 * from here.
 */
interface BarProps {
  onPanel: OnPanel;
  /** Opens the account menu at its button. */
  onAccount(button: DOMRect): void;
}

/** What the link and the person's place on this gateway allow. */
function useMay() {
  // Connecting apps needs a link that is ready; making a Bot also needs the person to be the
  // gateway's owner. While the link is in another phase both are false, so the buttons that depend
  // on them are disabled.
  const [may] = useStore(({ link }) => ({
    connect: link.phase === "ready",
    create: link.phase === "ready" && isOwner(link),
  }));
  return may;
}

function Account({ onAccount }: Pick<BarProps, "onAccount">) {
  // May be missing; the tooltip then falls back to the general label. The label for screen readers
  // stays the same either way.
  const device = useDevice();
  // Measured at the click, so the menu opens where the button stands now, in whichever bar that
  // is.
  const open = (event: MouseEvent) => onAccount(event.currentTarget.getBoundingClientRect());
  return (
    <Hint label={device ?? "账户和设置"} side="top">
      <button
        type="button"
        className={styles.account}
        aria-label="账户和设置"
        aria-haspopup="menu"
        onClick={open}
      >
        {initials(device)}
      </button>
    </Hint>
  );
}

/**
 * Folds the sidebar by setting "compact" to true; RailFoot sets it back. Search is never disabled
 * here, unlike making a Bot, since it doesn't depend on the link's phase.
 */
export function TopBar({ onPanel }: Pick<BarProps, "onPanel">) {
  const may = useMay();
  const store = useOps();
  return (
    <header className={styles.top} data-drag>
      <IconButton
        name="sidebar"
        label="收起侧栏"
        hint={systemKeys("收起侧栏（⌘\\）")}
        onClick={() => store.setPrefs({ compact: true })}
      />
      <IconButton
        name="search"
        label="搜索"
        hint={systemKeys("搜索（⌘K）")}
        onClick={() => onPanel({ kind: "palette" })}
      />
      <IconButton
        name="plus"
        label="新建 Bot"
        hint={systemKeys("新建 Bot（⌘N）")}
        disabled={!may.create}
        onClick={() => onPanel({ kind: "new" })}
      />
    </header>
  );
}

/**
 * The update offer stands above the line of buttons and takes no room unless an update is ready.
 */
export function Foot({ onPanel, onAccount }: BarProps) {
  const may = useMay();
  return (
    <footer className={styles.foot}>
      <Update />
      <div className={styles.line}>
        <Account onAccount={onAccount} />
        <Hint label="连接应用" side="top">
          <button
            type="button"
            className={styles.apps}
            disabled={!may.connect}
            onClick={() => onPanel({ kind: "apps" })}
          >
            <Icon name="plug" />
            连接应用
            <span className={styles.logos}>
              {["github", "notion", "slack"].map((id) => (
                <AppLogo key={id} id={id} size={14} />
              ))}
            </span>
          </button>
        </Hint>
      </div>
    </footer>
  );
}

/** Offers the update that stands ready. */
function Update() {
  const { host } = useOps();
  // Nothing is drawn before the state is known or in any phase but "ready", so a running download
  // doesn't show here.
  const update = useUpdate(host);
  if (update?.phase !== "ready") return null;
  // A ready state may come without details; the button then still works, only with no version and
  // no tooltip.
  const { version = "", notes } = update.next ?? {};
  return (
    <button
      type="button"
      className={styles.update}
      title={notes}
      onClick={() => host.installUpdate().catch(() => {})}
    >
      <Icon name="download" />
      <span>新版本 {version} 已就绪</span>
      <b>重启更新</b>
    </button>
  );
}

/**
 * Has no button to fold the sidebar and none for search; search sits in NarrowFoot instead, and
 * the account button moves up here from the foot.
 */
export function NarrowTop({ onPanel, onAccount }: BarProps) {
  const may = useMay();
  return (
    <header className={classes(styles.top, styles.wide)} data-drag>
      <Account onAccount={onAccount} />
      <IconButton
        name="plus"
        label="新建 Bot"
        size={32}
        className={styles.round}
        disabled={!may.create}
        onClick={() => onPanel({ kind: "new" })}
      />
    </header>
  );
}

/**
 * Connecting apps waits for the link, while the search button can be pressed at any time.
 */
export function NarrowFoot({ onPanel }: Pick<BarProps, "onPanel">) {
  const may = useMay();
  return (
    <footer className={classes(styles.foot, styles.line)}>
      <IconButton
        name="plug"
        label="连接应用"
        size={40}
        iconSize={18}
        side="top"
        className={styles.round}
        disabled={!may.connect}
        onClick={() => onPanel({ kind: "apps" })}
      />
      <button type="button" className={styles.search} onClick={() => onPanel({ kind: "palette" })}>
        <Icon name="search" />
        搜索
      </button>
    </footer>
  );
}

/**
 * Gathers in one column what TopBar and Foot spread over two bars, without search and the update
 * offer. Its first button unfolds the sidebar by setting "compact" to false.
 */
export function RailFoot({ onPanel, onAccount }: BarProps) {
  const may = useMay();
  const store = useOps();
  return (
    <footer className={styles.tools}>
      <IconButton
        name="sidebar"
        label="展开侧栏"
        side="top"
        size={32}
        onClick={() => store.setPrefs({ compact: false })}
      />
      <IconButton
        name="plus"
        label="新建 Bot"
        side="top"
        size={32}
        disabled={!may.create}
        onClick={() => onPanel({ kind: "new" })}
      />
      <IconButton
        name="plug"
        label="连接应用"
        side="top"
        size={32}
        disabled={!may.connect}
        onClick={() => onPanel({ kind: "apps" })}
      />
      <Account onAccount={onAccount} />
    </footer>
  );
}
