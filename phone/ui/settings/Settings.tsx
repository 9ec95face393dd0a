/*
 * Leads from a home list to the settings pages inside one sheet. A single focus string drives it:
 * a tapped row sets it, homeOf derives the page from it, and the same string tells which group to
 * bring into view. Going back clears it, which returns to the home list. Home also offers a few
 * things without a page of their own, such as the notification switch and the panels opened
 * through onPanel.
 */
import { type ReactNode, useRef, useState } from "react";
import { useCloudComputer } from "../../../src/renderer/app/cloud-computer.ts";
import { brandLook } from "../../../src/renderer/app/model/looks.ts";
import { useRemote } from "../../../src/renderer/app/surroundings/remote.ts";
import { Avatar } from "../../../src/renderer/ui/kit/Avatar.tsx";
import { initials } from "../../../src/renderer/ui/kit/initials.ts";
import { useGroupInView } from "../../../src/renderer/ui/kit/into-view.ts";
import { useMember, usePhone } from "../../../src/renderer/ui/kit/page.ts";
import { Group, Row, Switch } from "../../../src/renderer/ui/kit/Settings.tsx";
import type { LinkState } from "../../../src/shared/records.ts";
import { useStore } from "../../store/store.ts";
import type { OnPanel } from "../app/panel.ts";
import { LinkRow } from "../kit/LinkRow.tsx";
import { PhoneSheet } from "../kit/PhoneSheet.tsx";
import { About } from "./About.tsx";
import { Computer } from "./Computer.tsx";
import { General } from "./General.tsx";
import { Permissions } from "./Permissions.tsx";
import styles from "./Settings.module.css";
import { homeOf, type SettingsPage, titles } from "./sections.ts";
import { Usage } from "./Usage.tsx";
import { Vault } from "./Vault.tsx";
import { versionOf } from "./version.ts";

interface SettingsProps {
  /** The section to open at. */
  focus?: string;
  onPanel: OnPanel;
  onClose(): void;
}

/**
 * The Record type demands a component for every SettingsPage, so a new page doesn't compile until
 * it is added here.
 */
const pages: Readonly<Record<SettingsPage, () => ReactNode>> = {
  general: General,
  computer: Computer,
  permissions: Permissions,
  vault: Vault,
  usage: Usage,
  about: About,
};

/** The settings, page by page. */
export function Settings({ focus: first, onPanel, onClose }: SettingsProps) {
  // The prop only gives the starting point. Once the sheet is mounted, a different focus from
  // outside doesn't move it.
  const [focus, setFocus] = useState(first);
  // The focus can be finer than a page: "devices" and "connection" are groups within Computer.
  // Where homeOf finds no page, as with an undefined focus, the home list is shown.
  const page = homeOf(focus, usePhone()) ?? "home";

  const area = useRef<HTMLDivElement>(null);
  // Depends on the names given to onOpen matching group ids such as "this-mac", "bot" or
  // "appearance". An id renamed in a page has to be renamed in Home too.
  useGroupInView(area, focus);

  // Capitalized because JSX would take a lowercase name for an HTML tag.
  const Shown = page === "home" ? undefined : pages[page];
  return (
    <PhoneSheet
      label="设置"
      title={page === "home" ? undefined : titles[page]}
      page={page}
      onBack={page === "home" ? undefined : () => setFocus(undefined)}
      onClose={onClose}
    >
      <div ref={area} className={styles.groups}>
        {Shown ? <Shown /> : <Home onOpen={setFocus} onPanel={onPanel} />}
      </div>
    </PhoneSheet>
  );
}

const themes = { system: "系统", light: "浅色", dark: "深色" };
/**
 * An unknown state has no text, so its row appears without a value.
 */
const states = { running: "运行中", preparing: "正在准备", asleep: "休眠中", unknown: undefined };

/**
 * A reason is used only when the link is neither ready nor connecting, so an old one can't cover
 * the progress text. An empty reason gives way to the general sentence.
 */
const stateOf = ({ phase, reason }: LinkState): string => {
  if (phase === "ready") return "已连上你的云电脑";
  return phase === "connecting" ? "正在连接…" : reason || "没连上云电脑";
};

function Home({ onOpen, onPanel }: { onOpen(section: string): void; onPanel: OnPanel }) {
  const [{ prefs, link }, store] = useStore(({ prefs, link }) => ({ prefs, link }));
  const member = useMember();
  const { cloud } = useCloudComputer(store.host);
  const phone = usePhone();
  const { data: info } = useRemote("info", () => store.host.info());
  // Returns a handler rather than calling onOpen, so it can be used directly as
  // onClick={to("usage")}.
  const to = (section: string) => () => onOpen(section);
  // The rows for permissions and the vault are left out on a phone. The disconnect row only opens
  // the "connection" group, where Computer asks before unpairing.
  return (
    <>
      <Group>
        <LinkRow
          face={<span className={styles.me}>{initials(info?.device, true)}</span>}
          title={<b>{info?.device || "这台设备"}</b>}
          note={`${member ? "成员 · " : ""}${stateOf(link)}`}
          onClick={to("this-mac")}
        />
        <LinkRow icon="gauge" title="用量" onClick={to("usage")} />
      </Group>
      <Group>
        <LinkRow
          icon="plug"
          title="连接应用"
          note="搜索插件和应用"
          onClick={() => onPanel({ kind: "apps" })}
        />
      </Group>
      <Group title="Bot">
        {!phone && (
          <LinkRow
            icon="shield"
            title="权限"
            note="本机能力、确认规则和自动审查"
            onClick={to("permissions")}
          />
        )}
        <LinkRow
          icon="settings"
          title="Bot 的大脑与时区"
          note="所有 Bot 用的模型、所在时区"
          onClick={to("bot")}
        />
        <LinkRow icon="monitor" title="Bot 电脑" value={states[cloud.state]} onClick={to("computer")} />
        <LinkRow icon="phone" title="管理你的设备" onClick={to("devices")} />
        {!phone && (
          <LinkRow
            icon="lock"
            title="保管库"
            note="Bot 可以使用的登录信息、卡片和联系信息"
            onClick={to("vault")}
          />
        )}
      </Group>
      <Group>
        <Row title="通知">
          <Switch label="通知" checked={prefs.notify} onChange={(notify) => store.setPrefs({ notify })} />
        </Row>
        <LinkRow icon="sun" title="外观" value={themes[prefs.theme]} onClick={to("appearance")} />
        <LinkRow icon="globe" title="语言" value="简体中文" />
      </Group>
      <Group>
        <LinkRow icon="info" title="新手引导" onClick={() => onPanel({ kind: "guide" })} />
        <LinkRow icon="note" title="关于" value={info?.version} onClick={to("about")} />
      </Group>
      <Group>
        <LinkRow icon="signout" title="断开这台设备" danger onClick={to("connection")} />
      </Group>
      <footer className={styles.brand}>
        <Avatar look={brandLook} size={52} />
        <b>Halvex Bot</b>
        <small>{info && versionOf(info)}</small>
      </footer>
    </>
  );
}
