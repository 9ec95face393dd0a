import type { Bot } from "../../app/model/bots.ts";
import type { MentionTarget } from "../../app/model/draft.ts";
import { AppLogo } from "../kit/AppLogo.tsx";
import { Avatar } from "../kit/Avatar.tsx";
import { Icon } from "../kit/Icon.tsx";
import type { AppTarget } from "../message/apps.ts";
import styles from "./Options.module.css";
import type { Option } from "./Options.tsx";

const most = 10;

/** Whom and what a message of this chat can name. */
export function targetsOf(chat: Bot, bots: readonly Bot[], apps: readonly AppTarget[]): MentionTarget[] {
  const others = chat.members
    ? bots.filter(({ id }) => chat.members!.includes(id))
    : bots.filter(({ id, room }) => id !== chat.id && !room);
  return [
    ...(chat.room ? [{ kind: "all", id: "all", name: "所有人" } as const] : []),
    ...others.map(({ id, name, look }) => ({ kind: "bot", id, name, look }) as const),
    ...apps,
  ];
}

/** The accounts of one app bear its name: who is signed in tells them apart. */
export function labelOf(target: MentionTarget, targets: readonly MentionTarget[]): string {
  const { kind, name } = target;
  const shared = targets.filter((one) => one.kind === kind && one.name === name).length > 1;
  return shared && kind === "app" && target.who ? `${name} · ${target.who}` : name;
}

export function matching(targets: readonly MentionTarget[], query: string): MentionTarget[] {
  const wanted = query.toLowerCase();
  return targets.filter(({ name }) => name.toLowerCase().includes(wanted)).slice(0, most);
}

const states: Record<string, string> = { connected: "已连接", needs_reauth: "要重新连接" };

/** A target as the list of offers shows it. */
export function mentionOption(target: MentionTarget, label: string): Option {
  const { kind, id, name } = target;
  const option = { key: `${kind} ${id}`, name: label };
  if (kind === "all") return { ...option, face: <Icon name="people" />, note: "群里每个 Bot" };
  if (kind === "bot") return { ...option, face: <Avatar look={target.look} size={18} />, note: "Bot" };
  const state = { text: states[target.state] ?? "要处理", warns: target.state !== "connected" };
  const face = (
    <AppLogo id={target.app} size={18}>
      <span className={styles.letter}>{[...name][0]?.toUpperCase()}</span>
    </AppLogo>
  );
  return { ...option, face, state, note: "应用" };
}
