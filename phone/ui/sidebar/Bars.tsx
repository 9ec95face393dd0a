import { AppTile } from "../../../src/renderer/ui/kit/AppTile.tsx";
import { IconButton } from "../../../src/renderer/ui/kit/Button.tsx";
import { Icon } from "../../../src/renderer/ui/kit/Icon.tsx";
import { initials } from "../../../src/renderer/ui/kit/initials.ts";
import { appLogos } from "../../../src/renderer/ui/kit/logos.ts";
import { useOps } from "../../store/store.ts";
import { useDevice } from "../app/device.ts";
import type { OnPanel } from "../app/panel.ts";
import { accountMenu, type OpenMenu } from "./menus.ts";
import styles from "./Sidebar.module.css";

// What stands above and below the list of chats, where the application around the page draws nothing there.

interface BarProps {
  ready: boolean;
  member: boolean;
  onPanel: OnPanel;
  openMenu: OpenMenu;
}

function Account({ member, onPanel, openMenu, above = false }: BarProps & { above?: boolean }) {
  const device = useDevice();
  return (
    <button
      type="button"
      className={styles.me}
      aria-label="账户和设置"
      title={device ?? "账户和设置"}
      onClick={({ currentTarget }) => {
        const { left, top, bottom } = currentTarget.getBoundingClientRect();
        openMenu({ x: left, y: above ? top : bottom }, accountMenu(onPanel, member), above);
      }}
    >
      <span>{initials(device)[0]}</span>
    </button>
  );
}

const Make = ({ ready, member, onPanel }: BarProps) => (
  <IconButton
    name="plus"
    label="新建 Bot"
    size={44}
    iconSize={20}
    disabled={!ready || member}
    onClick={() => onPanel({ kind: "new" })}
  />
);

export const NarrowTop = (props: BarProps) => (
  <header className={styles.bar}>
    <Account {...props} />
    <span className={styles.space} />
    <Make {...props} />
  </header>
);

export const NarrowFoot = ({ ready, onPanel }: BarProps) => (
  <footer className={`${styles.bar} ${styles.foot}`}>
    <IconButton
      name="plug"
      label="连接应用"
      size={44}
      iconSize={20}
      disabled={!ready}
      onClick={() => onPanel({ kind: "apps" })}
    />
    <button type="button" className={styles.pill} onClick={() => onPanel({ kind: "palette" })}>
      <Icon name="search" size={16} />
      搜索
    </button>
  </footer>
);

export function WideTop({ compact, ...props }: BarProps & { compact: boolean }) {
  const store = useOps();
  const fold = compact ? "展开侧栏" : "收起侧栏";
  return (
    <header className={styles.bar}>
      <h1>Halvex</h1>
      <IconButton
        className={styles.fold}
        name="sidebar"
        label={fold}
        hint={`${fold}（⌘\\）`}
        size={36}
        onClick={() => store.setPrefs({ compact: !compact })}
      />
      <IconButton
        name="search"
        label="搜索"
        hint="搜索（⌘K）"
        size={36}
        onClick={() => props.onPanel({ kind: "palette" })}
      />
      <Make {...props} />
    </header>
  );
}

const logos = ["github", "notion", "slack"].filter((id) => Object.hasOwn(appLogos, id));

export function WideFoot(props: BarProps) {
  const device = useDevice();
  return (
    <footer className={`${styles.bar} ${styles.foot}`}>
      <Account {...props} above />
      <span className={styles.device}>{device}</span>
      <button
        type="button"
        className={`${styles.pill} ${styles.apps}`}
        disabled={!props.ready}
        onClick={() => props.onPanel({ kind: "apps" })}
      >
        连接应用
        {logos.map((id) => (
          <AppTile key={id} id={id} name="" size={20} />
        ))}
        <Icon name="plus" size={12} />
      </button>
    </footer>
  );
}
