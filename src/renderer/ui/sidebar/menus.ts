import { isOwner } from "../../../shared/link.ts";
import type { Bot } from "../../app/model/bots.ts";
import { keyOf } from "../../app/model/session-keys.ts";
import type { Panel } from "../../app/panel.ts";
import type { Store } from "../../app/store/ops.ts";
import { systemKeys } from "../kit/keyboard.ts";
import type { MenuItem } from "../kit/Menu.tsx";
import type { Form } from "./Entry.tsx";

const isMember = (store: Store): boolean => !isOwner(store.snapshot().link);

/** What the entry's menu leaves to the sidebar. */
interface BotChoices {
  pin(id: string): void;
  rename(id: string): void;
  nameGroup(group: string): void;
  swap(): void;
  remove(bot: Bot): void;
  /** Tells when the work fails, after a phrase that says what did not happen. */
  attempt(phrase: string, work: () => Promise<unknown>): void;
}

export function botMenu(store: Store, bot: Bot, form: Form, choices: BotChoices): MenuItem[] {
  const { id, room } = bot;
  const { defaultId, bots, lines } = store.snapshot();
  const pinned = store.pinned().includes(id);
  const primary = id === defaultId;
  const member = isMember(store);
  const items: (MenuItem | false)[] = [
    {
      icon: pinned ? "unpin" : "pin",
      label: pinned ? "取消置顶" : "置顶",
      run: () => choices.pin(id),
    },
    !pinned && !primary && { icon: "folder", label: "移至", items: places(store, id, form, choices) },
    {
      icon: "unread",
      label: "标为未读",
      disabled: !lines[id]?.some(({ role }) => role === "bot"),
      run: () => store.markUnread(id),
    },
    {
      icon: "window",
      label: "新窗口",
      run: () => choices.attempt("没开成", () => store.host.popOut(id)),
    },
    "divider",
    form === "row" &&
      !primary && {
        icon: "rename",
        label: room ? "重命名聊天" : "重命名 Bot",
        disabled: member,
        run: () => choices.rename(id),
      },
    form === "row" && !primary && "divider",
    {
      icon: "id",
      label: "复制对话 ID",
      run: () => choices.attempt("没复制成", () => store.host.copy(room ? id : keyOf(id))),
    },
    "divider",
    { icon: "hide", label: "从侧边栏隐藏", run: () => store.hide(id) },
    primary
      ? {
          icon: "swap",
          label: "替换为其他 Bot",
          disabled: member || bots.filter((other) => !other.room).length < 2,
          run: choices.swap,
        }
      : { icon: "trash", label: "删除", danger: true, disabled: member, run: () => choices.remove(bot) },
  ];
  return items.filter((item) => item !== false);
}

/** Where an entry can be moved to; the section that holds it is ticked. */
function places(store: Store, id: string, form: Form, { nameGroup }: BotChoices): MenuItem[] {
  const home = store.groupOf(id)?.id;
  const groups = new Map(store.groups().map((group) => [group.id, group.name]));
  return [
    ...store.sections().map((section): MenuItem => {
      const group = section === "loose" ? undefined : section;
      const here = group === home;
      return {
        icon: here ? "check" : "folder",
        label: group === undefined ? "未分组" : (groups.get(group) ?? ""),
        run: () => here || store.moveTo(id, group),
      };
    }),
    "divider",
    {
      icon: "folderPlus",
      label: "创建分组",
      run() {
        const group = store.newGroup(id);
        // The rail shows no groups' names.
        if (form !== "rail") nameGroup(group);
      },
    },
  ];
}

export function sectionMenu(store: Store, section: string, rename: () => void): MenuItem[] {
  const sections = store.sections();
  const at = sections.indexOf(section);
  const moves: MenuItem[] = [
    {
      icon: "arrowUp",
      label: "上移",
      disabled: at <= 0,
      run: () => store.shiftSection(section, -1),
    },
    {
      icon: "arrowDown",
      label: "下移",
      disabled: at === sections.length - 1,
      run: () => store.shiftSection(section, 1),
    },
  ];
  if (section === "loose") return moves;
  return [
    { icon: "rename", label: "重命名", run: rename },
    ...moves,
    "divider",
    { icon: "trash", label: "删除", danger: true, run: () => store.deleteGroup(section) },
  ];
}

export function accountMenu(store: Store, onPanel: (panel: Panel) => void): MenuItem[] {
  const member = isMember(store);
  const items: (MenuItem | false)[] = [
    { icon: "gauge", label: "用量", run: () => onPanel({ kind: "settings", focus: "usage" }) },
    !member && { icon: "phone", label: "连接手机", run: () => onPanel({ kind: "phone" }) },
    "divider",
    { icon: "settings", label: "设置", hint: systemKeys("⌘,"), run: () => onPanel({ kind: "settings" }) },
    { icon: "info", label: "新手引导", run: () => onPanel({ kind: "guide" }) },
    !member && { icon: "teach", label: "从别的 AI 导入记忆", run: () => onPanel({ kind: "memory" }) },
    "divider",
    { icon: "signout", label: "退出登录", run: () => onPanel({ kind: "settings", focus: "account" }) },
  ];
  return items.filter((item) => item !== false);
}
