import { useEffect, useState } from "react";
import { channelInfo, localTools, toolModeNames } from "../../../shared/local.ts";
import type { LocalChange, LocalSettings, ToolMode } from "../../../shared/records.ts";
import { useOps } from "../../app/store/store.ts";
import { gatewayBack } from "../../app/surroundings/gateway.ts";
import { Button } from "../kit/Button.tsx";
import { Choice, Group, LoadingGroup, Row, Switch } from "../kit/Settings.tsx";
import styles from "./Pages.module.css";
import { RuleList } from "./RuleList.tsx";
import { type Rules, sameRules, sendRules, settleRules, unsentRules } from "./rules.ts";
import { AlwaysApps, LiveGrants, SystemAccess } from "./ScreenAccess.tsx";
import { Unreached } from "./Unreached.tsx";

/** What the Bots may do on this Mac, and what they ask about first. */
export function Permissions() {
  const { host, storage } = useOps();
  const [settings, setSettings] = useState<LocalSettings>();
  const [unsent, setUnsent] = useState(false);

  useEffect(() => {
    let open = true;
    const settle = async () => {
      const own = await host.local();
      if (open) setSettings(own);
      const rules = await settleRules(host, storage, own.rules);
      if (open) setUnsent(unsentRules(storage));
      // What the person changed meanwhile is newer.
      const now = await host.local();
      if (!open || !sameRules(now.rules, own.rules) || sameRules(now.rules, rules)) return;
      setSettings(await host.setLocal({ rules }));
    };
    const settled = () => void settle().catch(() => {});
    settled();
    const end = gatewayBack.subscribe(settled);
    return () => {
      open = false;
      end();
    };
  }, [host, storage]);

  if (!settings) return <LoadingGroup rows={4} />;

  /** A change that could not be kept leaves everything as it was. */
  const change = (part: LocalChange) => host.setLocal(part).then(setSettings, () => {});
  const changeRules = async (list: keyof Rules, edit: (rules: readonly string[]) => string[]) => {
    const changed = (rules: Rules): Rules => ({ ...rules, [list]: edit(rules[list]) });
    const next = await host.setLocal({ rules: changed(settings.rules) }).catch(() => undefined);
    if (!next) return;
    setSettings(next);
    const held = await sendRules(host, storage, next.rules, changed);
    setUnsent(unsentRules(storage));
    const now = await host.local();
    if (sameRules(now.rules, next.rules) && !sameRules(now.rules, held)) await change({ rules: held });
  };
  const { channels, review, rules, readApps } = settings;

  return (
    <>
      <Unreached />
      <Group title="这台 Mac" note="关掉的那一类 Bot 用不了。第一次用时 macOS 还会弹一次授权。">
        {channelInfo.map(({ id, name, note }) => (
          <Row key={id} title={name} note={note}>
            <Switch
              label={name}
              checked={channels[id] !== false}
              onChange={(on) => void change({ channels: { [id]: on } })}
            />
          </Row>
        ))}
      </Group>
      {channels.screen !== false && (
        <>
          <SystemAccess />
          <LiveGrants />
          <AlwaysApps apps={readApps} onChange={(apps) => void change({ readApps: apps })} />
        </>
      )}
      <Group title="审批" id="review">
        <Row
          title="自动审核"
          note={review ? "免问的操作执行前，先让云端检查一遍" : "已关闭：所有操作每次都会问你"}
        >
          <Switch label="自动审核" checked={review} onChange={(on) => void change({ review: on })} />
        </Row>
      </Group>
      <ToolModes settings={settings} onChange={(tools) => void change({ tools })} />
      <RuleList
        title="始终询问"
        id="rules-ask"
        note="用一句话描述，碰到这类操作一定先问你。所有 Bot 都照这些规则来：这台 Mac 上的操作、连接的应用、Bot 自己的浏览器、发消息和跑命令。"
        placeholder="比如：动「工作」日历里的日程"
        rules={rules.ask}
        onChange={(edit) => void changeRules("ask", edit)}
      />
      <RuleList
        title="直接允许"
        id="rules-allow"
        note="用一句话描述，这类操作不再问你。写得越具体越好，比如写明发给谁；付钱、下单和改安全设置照样会问。"
        placeholder="比如：给 lin@mail.example 发邮件"
        rules={rules.allow}
        onChange={(edit) => void changeRules("allow", edit)}
      />
      {unsent && (
        <p className={styles.said} role="status">
          改过的规则还没送到 Bot 那边，眼下只管这台电脑上的操作。
        </p>
      )}
    </>
  );
}

const modes: ToolMode[] = ["review", "ask", "always", "never"];

interface ToolModesProps {
  settings: LocalSettings;
  onChange(tools: LocalChange["tools"]): void;
}

function ToolModes({ settings: { channels, tools }, onChange }: ToolModesProps) {
  const [open, setOpen] = useState(false);
  const shown = localTools.filter(({ category }) => channels[category] !== false);
  const changed = shown.filter(({ id }) => tools[id]).length;
  return (
    <Group
      title="每个工具"
      id="tools"
      note={
        open &&
        "默认：看的直接做，改的先问你（「直接允许」里的规则和自动审核照常起作用）。自动审查：每次先让云端检查一遍，没问题就直接做，有疑问再问你。截屏、接管屏幕和保险库每次都要你点，只能设成禁止。读和操作 App 由上面的 App 授权管。"
      }
    >
      <Row title="按工具单独设置" note={changed > 0 ? `改过 ${changed} 项` : "都是默认"}>
        <Button size={28} aria-expanded={open} onClick={() => setOpen(!open)}>
          {open ? "收起" : "展开"}
        </Button>
      </Row>
      {open &&
        shown.map(({ id, title, category, write, fixed }) => {
          const base = fixed ? "要批准" : write ? "先问你" : "直接做";
          const offered = fixed ? (["never"] as const) : modes;
          return (
            <Row key={id} title={title} note={channelInfo.find((one) => one.id === category)?.name}>
              <Choice
                label={title}
                value={tools[id] ?? "default"}
                options={[
                  { value: "default", label: `默认（${base}）` },
                  ...offered.map((mode) => ({ value: mode, label: toolModeNames[mode] })),
                ]}
                onChange={(mode) => onChange({ [id]: mode === "default" ? "" : (mode as ToolMode) })}
              />
            </Row>
          );
        })}
    </Group>
  );
}
