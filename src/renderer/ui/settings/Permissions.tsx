/*
 * Edits what the Bots may do on this Mac: which channels are on, how single tools behave, and the
 * rules for asking first or allowing directly. The local settings come from the host, and an
 * answer to a change replaces what is shown. Rules have a second home at the gateway, so a change
 * is saved locally first and then sent on, except for a guest. Since both sides can change during
 * a request, local rules are read again before anything from the gateway is written over them.
 */
import { useRef, useState } from "react";
import {
  channelInfo,
  isOfThisComputer,
  localTools,
  missesReading,
  toolModeNames,
} from "../../../shared/local.ts";
import type { LocalChange, LocalSettings, ToolMode } from "../../../shared/records.ts";
import { useOps } from "../../app/store/store.ts";
import { useRemote } from "../../app/surroundings/remote.ts";
import { Button } from "../kit/Button.tsx";
import { useMember } from "../kit/page.ts";
import { Group, LoadingGroup, Row } from "../kit/Settings.tsx";
import styles from "./Pages.module.css";
import { type EditRules, RuleList } from "./RuleList.tsx";
import { ChoiceRow, SwitchRow } from "./rows.tsx";
import { type Rules, sameRules, sendRules, settleRules, sharedRules, unsentRules, withOwn } from "./rules.ts";
import { AlwaysApps, LiveGrants, SystemAccess } from "./ScreenAccess.tsx";
import { Unreached } from "./Unreached.tsx";

/** What a rule that wants to be asked about doesn't reach on this Mac, and what to write instead. */
function noteOf(rule: string): string | false {
  // This check comes first: a rule that doesn't concern this computer gets the note about naming
  // an app, and missesReading is asked only about the others. False at the end means there's
  // nothing to warn about.
  if (!isOfThisComputer(rule))
    return "管不到这台 Mac 上的操作。要管，就写明是日历、提醒、备忘录、Obsidian、录音、命令还是密码。";
  return missesReading(rule) && "Bot 看日历、提醒和备忘录时不分是哪一个。看也要先问的话，把引号去掉。";
}

/** What the Bots may do on this Mac, and what they ask about first. */
export function Permissions() {
  const { host, storage } = useOps();
  const guest = useMember();
  const { data: settings, update } = useRemote("this computer", () => host.local(), { persist: false });
  /** Tells this computer and the gateway of each other's rules. A guest's are for this computer alone. */
  const settle = async () => {
    // The rules as they stood before talking to the gateway. They are what the later reading is
    // compared with, to tell whether the person edited something in between.
    const own = await host.local();
    const rules = withOwn(await settleRules(host, storage, sharedRules(own.rules)), own.rules);
    const now = await host.local();
    // What the person changed meanwhile is newer.
    if (sameRules(now.rules, own.rules) && !sameRules(now.rules, rules))
      update(await host.setLocal({ rules }));
    return unsentRules(storage);
  };
  // A guest passes no key, in line with their rules staying on this computer. For others the
  // result says whether changed rules still wait to be sent, which drives the message at the
  // bottom of the page.
  const { data: unsent, update: setUnsent } = useRemote(guest ? undefined : "shared rules", settle, {
    persist: false,
  });

  /** One change of a list after another: each begins with what is there by then. */
  const last = useRef(Promise.resolve());
  // Queues work behind whatever was started before. Without it, two quick edits could both read
  // the old list, and the second save would undo the first. Rule edits and the list of apps share
  // this one queue.
  const inTurn = (work: () => Promise<void>) => {
    // Passing work twice runs it whether the previous one succeeded or failed, so one rejected
    // save doesn't block the rest. The caller gets the promise of its own work and sees its own
    // failure.
    last.current = last.current.then(work, work);
    return last.current;
  };

  if (!settings) return <LoadingGroup rows={4} />;

  const change = async (part: LocalChange) => update(await host.setLocal(part));

  // Sends an edit on to the gateway and brings the outcome back. The own rules must be the ones
  // just saved, as they're the yardstick for noticing a newer edit: if the local rules have moved
  // on by the time the gateway answers, its result isn't written here, and that later edit does
  // its own sharing.
  async function share(own: Rules, edit: (rules: Rules) => Rules) {
    const held = withOwn(await sendRules(host, storage, sharedRules(own), edit), own);
    setUnsent(unsentRules(storage));
    const now = await host.local();
    if (sameRules(now.rules, own) && !sameRules(now.rules, held)) await change({ rules: held });
  }

  async function changeNext(list: "ask" | "allow", edit: EditRules) {
    // The edit is a function and not a finished list, so it can be applied to the fresh local
    // rules here and handed to share for use on the shared ones.
    const changed = (rules: Rules): Rules => ({ ...rules, [list]: edit(rules[list]) });
    // Reads the rules from the host again and doesn't use those on screen, which may lag behind an
    // edit earlier in the queue.
    const { ask, allow, here } = changed((await host.local()).rules);
    // A rule in here must also be in ask, so removing it from ask drops it from both. With ask cut
    // from A, B to A, a here list of B becomes empty. When there is no here list, the field is
    // left out.
    const next = await host.setLocal({
      rules: { ask, allow, ...(here && { here: here.filter((rule) => ask.includes(rule)) }) },
    });
    update(next);
    // Not awaited, so the queue moves on once the local save is done and a slow gateway doesn't
    // hold up the next edit. A failure to share is swallowed, and the local change stands
    // regardless.
    if (!guest) share(next.rules, changed).catch(() => {});
  }
  const changeRules = (list: "ask" | "allow", edit: EditRules) => inTurn(() => changeNext(list, edit));
  const { channels, execution, tools, review, rules, readApps, damaged } = settings;
  // A mode set for shell.run itself overrides the general execution setting, so the hint that
  // commands won't run appears only without one.
  const barred = execution === "never" && !tools["shell.run"];
  // The warning about a damaged file goes away as soon as one channel is switched on, even if
  // damaged is still set.
  const lost = damaged && !Object.values(channels).includes(true);

  return (
    <>
      <Unreached />
      <Group
        title="这台 Mac"
        note={
          lost
            ? "存着这些设置的文件坏了，读不出你关过什么，所以先全部关掉了。要给 Bot 用的，请重新打开。"
            : "关掉的那一类 Bot 用不了。第一次用时 macOS 还会弹一次授权。"
        }
      >
        {channelInfo.map(({ id, name, note }) => (
          <SwitchRow
            key={id}
            title={name}
            note={id === "shell" && barred ? `${note}。「电脑」里设成了从不允许，开着也不会运行` : note}
            value={channels[id] !== false}
            onChange={(on) => change({ channels: { [id]: on } })}
          />
        ))}
      </Group>
      {channels.screen !== false && (
        <>
          <SystemAccess />
          <LiveGrants />
          <AlwaysApps
            apps={readApps}
            onChange={(edit) =>
              inTurn(async () => change({ readApps: [...edit((await host.local()).readApps)] }))
            }
          />
        </>
      )}
      <Group title="审批" id="review">
        <SwitchRow
          title="自动审核"
          note={
            review
              ? "免问的操作执行前，先让云端检查一遍。只看的、设成「总是允许」的不检查，连不上云端时也不检查"
              : "已关闭：本来要检查的操作，每次都会问你。只看的、设成「总是允许」的照旧"
          }
          value={review}
          onChange={(on) => change({ review: on })}
        />
      </Group>
      <ToolModes settings={settings} onChange={(tools) => change({ tools })} />
      <RuleList
        title="始终询问"
        id="rules-ask"
        note={`用一句话描述，碰到这类操作一定先问你。${
          guest
            ? "只管这台 Mac 上的操作。"
            : "所有 Bot 都照这些规则来：这台 Mac 上的操作、连接的应用、Bot 自己的浏览器、发消息和跑命令。"
        }`}
        placeholder="比如：动「工作」日历里的日程"
        rules={rules.ask}
        noteOf={noteOf}
        onChange={(edit) => changeRules("ask", edit)}
      />
      <RuleList
        title="直接允许"
        id="rules-allow"
        note="用一句话描述，这类操作不再问你。写得越具体越好，比如写明发给谁；付钱、下单和改安全设置照样会问。在这台 Mac 上，它只管新建日程、提醒和备忘录。"
        placeholder="比如：给 lin@mail.example 发邮件"
        rules={rules.allow}
        onChange={(edit) => changeRules("allow", edit)}
      />
      {unsent && (
        <p className={styles.said} role="status">
          改过的规则还没送到 Bot 那边，眼下只管这台电脑上的操作。
        </p>
      )}
    </>
  );
}

/** What a command without a mode of its own does: 「在这台电脑上执行」 decides. */
const executionBases = { ask: "先问你", always: "直接做", never: "禁止" };

const modes: ToolMode[] = ["review", "ask", "always", "never"];

interface ToolModesProps {
  settings: LocalSettings;
  onChange(tools: LocalChange["tools"]): Promise<void>;
}

function ToolModes({ settings: { execution, channels, tools }, onChange }: ToolModesProps) {
  const [open, setOpen] = useState(false);
  // Tools of a switched-off channel are hidden, and the count below leaves them out too. With
  // three tools changed, one of them in a channel that is off, the row reports two.
  const shown = localTools.filter(({ category }) => channels[category] !== false);
  const changed = shown.filter(({ id }) => tools[id]).length;
  return (
    <Group
      title="每个工具"
      id="tools"
      note={
        open &&
        "默认：看的直接做，改的先问你（「直接允许」里的规则和自动审核照常起作用）。自动审查：改的先让云端检查一遍，没问题就直接做，有疑问再问你；看的照样直接做。会改动东西的命令，设成「总是允许」也每次问你。截屏、接管屏幕和保险库每次都要你点，只能设成禁止。读和操作 App 由上面的 App 授权管。"
      }
    >
      <Row title="按工具单独设置" note={changed > 0 ? `改过 ${changed} 项` : "都是默认"}>
        <Button size={28} aria-expanded={open} onClick={() => setOpen(!open)}>
          {open ? "收起" : "展开"}
        </Button>
      </Row>
      {open &&
        shown.map(({ id, title, category, write, fixed }) => {
          // What the default amounts to for this tool, shown in brackets in its option. For
          // shell.run it follows the execution setting: "always" gives 默认（直接做）. Other tools ask
          // first if they write and go ahead if they only read.
          const unset = id === "shell.run" ? executionBases[execution] : write ? "先问你" : "直接做";
          const base = fixed ? "要批准" : unset;
          // A fixed tool needs approval whatever is chosen, so apart from the default it can only
          // be forbidden.
          const offered = fixed ? (["never"] as const) : modes;
          return (
            <ChoiceRow
              key={id}
              title={title}
              note={channelInfo.find((one) => one.id === category)?.name}
              value={tools[id] ?? "default"}
              options={[
                { value: "default", label: `默认（${base}）` },
                ...offered.map((mode) => ({ value: mode, label: toolModeNames[mode] })),
              ]}
              onChange={(mode) => onChange({ [id]: mode === "default" ? "" : (mode as ToolMode) })}
            />
          );
        })}
    </Group>
  );
}
