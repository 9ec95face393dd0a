/*
 * Draws the general settings page, from account and appearance to quick chat, notices and the
 * guide. Two kinds of settings meet here. Theme, send key and reply notices sit in the store's
 * prefs: a component selects them with useStore and writes them back with store.setPrefs. The
 * quick chat settings are held by the host, so Quick reads them through useRemote and puts the
 * host's answer to a change in their place. Whether the link is joined decides if account, time
 * zone, memory and guide appear at all.
 */
import { useState } from "react";
import { isJoined } from "../../../shared/link.ts";
import type { QuickPrefs } from "../../../shared/records.ts";
import type { Prefs } from "../../app/store/state.ts";
import { useOps, useStore } from "../../app/store/store.ts";
import { useRemote } from "../../app/surroundings/remote.ts";
import { useDevice } from "../entry/device.ts";
import { Button } from "../kit/Button.tsx";
import { Confirm } from "../kit/Confirm.tsx";
import { initials } from "../kit/initials.ts";
import { systemKeys } from "../kit/keyboard.ts";
import { useMember, usePhone } from "../kit/page.ts";
import { Choice, Group, Row, Switch } from "../kit/Settings.tsx";
import styles from "./Pages.module.css";
import { ChoiceRow, SwitchRow } from "./rows.tsx";
import { Timezone } from "./Timezone.tsx";

const themes = [
  { value: "system", label: "跟随系统" },
  { value: "light", label: "浅色" },
  { value: "dark", label: "深色" },
];

/**
 * The value is what gets saved and sent to the host; the label is just for reading and goes
 * through systemKeys first. Changing a value here doesn't change what someone has already saved:
 * Quick then lists their old one as an extra option.
 */
const shortcuts = [
  { value: "Alt+Space", label: systemKeys("⌥ 空格") },
  { value: "CommandOrControl+Shift+Space", label: systemKeys("⌘⇧ 空格") },
  { value: "Control+Alt+Space", label: systemKeys("⌃⌥ 空格") },
  { value: "CommandOrControl+Shift+K", label: systemKeys("⌘⇧K") },
  { value: "CommandOrControl+Alt+G", label: systemKeys("⌘⌥G") },
];

interface GeneralProps {
  /**
   * Leaving out either callback hides its group, so a caller that can't open the guide or the
   * import needs no other flag.
   */
  onGuide?(): void;
  onMemory?(): void;
}

export function General({ onGuide, onMemory }: GeneralProps) {
  const [{ theme, sendOnMod }, store] = useStore(({ prefs }) => prefs);
  // Selected apart from the prefs, as it comes from the link. It says whether there is an account
  // to show, not whether the connection is up at the moment: Account reads the phase for that.
  const [joined] = useStore(({ link }) => isJoined(link));
  const member = useMember();
  return (
    <>
      {joined && <Account />}
      <Group title="外观" id="appearance">
        <Row title="主题">
          <Choice
            label="主题"
            value={theme}
            options={themes}
            onChange={(next) => store.setPrefs({ theme: next as Prefs["theme"] })}
          />
        </Row>
        <Row
          title={systemKeys("使用 ⌘↩ 发送")}
          note={systemKeys(sendOnMod ? "按 ⌘↩ 发送消息，按 ↩ 换行。" : "按 ↩ 发送消息，按 ⇧↩ 换行。")}
        >
          <Switch
            label={systemKeys("使用 ⌘↩ 发送")}
            checked={sendOnMod}
            onChange={(on) => store.setPrefs({ sendOnMod: on })}
          />
        </Row>
      </Group>
      <Quick />
      <Notices />
      {joined && <Timezone />}
      {joined && !member && onMemory && (
        <Group title="记忆">
          <Row title="从别的 AI 导入记忆" note="把 ChatGPT、Claude 这类助手记得的关于你的事带过来">
            <Button size={28} onClick={onMemory}>
              导入
            </Button>
          </Row>
        </Group>
      )}
      {joined && onGuide && (
        <Group title="新手引导">
          <Row title="再看一遍新手引导" note="Bot 能做什么、怎么连应用">
            <Button size={28} onClick={onGuide}>
              打开
            </Button>
          </Row>
        </Group>
      )}
    </>
  );
}

/**
 * Shows which device this is and what it's connected to, and lets the person sign out after a
 * confirmation. The row stays while the link isn't ready, with a text saying so, and signing out
 * remains possible then.
 */
function Account() {
  const [{ ready, local }, { host }] = useStore(({ link }) => ({
    ready: link.phase === "ready",
    local: link.place === "local",
  }));
  const member = useMember();
  const device = useDevice();
  const [leaving, setLeaving] = useState(false);
  // Stands in for the device name when that is empty, and also begins the sentence in the sign-out
  // dialog.
  const here = usePhone() ? "这台手机" : "这台电脑";
  return (
    <Group title="账户" id="account">
      <div className={styles.account}>
        <span className={styles.badge} aria-hidden="true">
          {initials(device, true)}
        </span>
        <div>
          <b>{device || here}</b>
          <p>
            {ready ? `${member ? "成员 · " : ""}已连上${local ? "这台 Mac 上的 Bot" : "云电脑"}` : "还没连上"}
          </p>
        </div>
        <Button size={28} onClick={() => setLeaving(true)}>
          退出登录
        </Button>
      </div>
      {leaving && (
        <Confirm
          title="退出登录？"
          action="退出登录"
          danger
          onCancel={() => setLeaving(false)}
          onConfirm={() => {
            // The dialog closes at once and the unpairing runs on unawaited, so nothing in this
            // component waits for it or shows how it ended.
            setLeaving(false);
            void host.unpair();
          }}
        >
          {here}要重新登录一次。Bot 和对话都还在。
        </Confirm>
      )}
    </Group>
  );
}

function Notices() {
  const [notify, store] = useStore(({ prefs }) => prefs.notify);
  // Only a literal true counts as muted. While the answer is loading, or if the field is absent,
  // the usual note shows without a warning. The switch keeps working either way, since it changes
  // the app's own preference and not the system's permission.
  const { data: muted } = useRemote("muted", async () => (await store.host.info()).muted === true, {
    persist: false,
  });
  return (
    <Group title="通知" id="notify">
      <Row
        title="Bot 回复时通知我"
        note={
          muted ? "系统没有显示上一条通知。在「系统设置 › 通知」里允许 Halvex Bot" : "窗口不在前面时才提醒"
        }
        tone={muted ? "warning" : undefined}
      >
        <Switch label="Bot 回复时通知我" checked={notify} onChange={(on) => store.setPrefs({ notify: on })} />
      </Row>
    </Group>
  );
}

function Quick() {
  const { host } = useOps();
  const { data: quick, update } = useRemote("quick", () => host.quick(), { persist: false });
  // Until the host has answered there is nothing to take apart below, so the whole group stays out
  // of the page.
  if (!quick) return null;
  // Sends just the changed fields and shows what the host returns. If it refuses or adjusts a
  // value, the switch therefore follows the host and not the click.
  const change = async (part: Partial<QuickPrefs>) => update(await host.setQuick(part));
  const { enabled, shortcut, tray, background, problem, devBuild } = quick;
  // A system block matters only while background start is switched on. With it off, the row keeps
  // its plain note and tone even if the host reports barred.
  const barred = background && quick.barred;
  // Keeps the current value selectable when it isn't in the list above. With "Alt+Space" saved,
  // the five shortcuts are offered as they are; with "Alt+J" saved, a sixth is added whose label
  // is the raw "Alt+J".
  const offered = shortcuts.some(({ value }) => value === shortcut)
    ? shortcuts
    : [...shortcuts, { value: shortcut, label: shortcut }];
  return (
    <Group title="快速对话" id="quick">
      <SwitchRow
        title="用快捷键打开快速对话"
        note={problem || "在任何 App 里按一下，弹出一个输入框直接问 Bot，发完自己收起，回复在对话里"}
        tone={problem ? "warning" : undefined}
        value={enabled}
        onChange={(on) => change({ enabled: on })}
      />
      {enabled && (
        <ChoiceRow
          title="快捷键"
          note="按了没反应，或者别的 App 也跟着出来，就是和它撞上了，换一个"
          value={shortcut}
          options={offered}
          onChange={(next) => change({ shortcut: next })}
        />
      )}
      <SwitchRow
        title="在菜单栏显示图标"
        note="点一下能打开快速对话，也能看到哪些 Bot 有新消息、在等你回复"
        value={tray}
        onChange={(on) => change({ tray: on })}
      />
      <SwitchRow
        title="开机时在后台启动"
        note={
          devBuild
            ? "开发版不能设，打包后的 App 才有"
            : barred
              ? "系统不让它自己启动。在「系统设置 › 通用 › 登录项」里允许 Halvex Bot"
              : "登录后不弹窗口，快速对话随时能用"
        }
        tone={barred ? "warning" : undefined}
        value={background}
        disabled={devBuild}
        onChange={(on) => change({ background: on })}
      />
    </Group>
  );
}
