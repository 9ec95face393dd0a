import type { Bot } from "../../../src/renderer/app/model/bots.ts";
import { keyOf } from "../../../src/renderer/app/model/session-keys.ts";
import type { MenuItem, Point } from "../../../src/renderer/ui/kit/Menu.tsx";
import { isOwner } from "../../../src/shared/link.ts";
import type { Store } from "../../store/store.ts";
import type { OnPanel } from "../app/panel.ts";

export type OpenMenu = (at: Point, items: readonly MenuItem[], above?: boolean) => void;

interface ListActs {
  onPanel: OnPanel;
  /** Lets the person write another name where it stands. */
  rename(id: string): void;
  remove(bot: Bot): void;
}

/** What can be done with a chat of the list. */
export function chatMenu(store: Store, bot: Bot, { onPanel, rename, remove }: ListActs): MenuItem[] {
  const { id, room } = bot;
  const { lines, link, bots, defaultId } = store.snapshot();
  const member = !isOwner(link);
  const primary = id === defaultId;
  const pinned = store.pinned().includes(id);
  const group = store.groupOf(id);
  const details = () => {
    store.select(id);
    onPanel({ kind: "profile", id });
  };
  const pin: MenuItem = {
    icon: pinned ? "unpin" : "pin",
    label: pinned ? "取消置顶" : "置顶",
    run: () => store.togglePin(id),
  };
  const unread: MenuItem = {
    icon: "unread",
    label: "标为未读",
    disabled: !lines[id]?.some(({ role }) => role === "bot"),
    run: () => store.markUnread(id),
  };
  const hide: MenuItem = {
    icon: "hide",
    label: "从侧边栏隐藏",
    disabled: primary,
    run: () => store.hide(id),
  };
  if (room) {
    return [
      pin,
      unread,
      "divider",
      { icon: "rename", label: "重命名群聊", disabled: member, run: () => rename(id) },
      { icon: "people", label: "成员", run: details },
      "divider",
      hide,
      { icon: "trash", label: "删除群聊", danger: true, disabled: member, run: () => remove(bot) },
    ];
  }
  return [
    pin,
    { icon: "folderPlus", label: "移至新分组", run: () => rename(store.newGroup(id)) },
    {
      icon: "people",
      label: "拉个群…",
      disabled: member || bots.filter((one) => !one.room).length < 2,
      run: () => onPanel({ kind: "room", with: id }),
    },
    ...store
      .groups()
      .filter((one) => one !== group)
      .map(
        (one): MenuItem => ({
          icon: "folder",
          label: `移到「${one.name}」`,
          run: () => store.moveTo(id, one.id),
        }),
      ),
    ...(group
      ? [{ icon: "folderOut", label: `移出「${group.name}」`, run: () => store.moveTo(id) } as const]
      : []),
    unread,
    "divider",
    { icon: "rename", label: "重命名 Bot", disabled: member, run: () => rename(id) },
    { icon: "info", label: "详情", run: details },
    { icon: "copy", label: "复制对话 ID", run: () => void store.host.copy(keyOf(id)) },
    "divider",
    hide,
    {
      icon: "trash",
      label: "删除",
      danger: true,
      disabled: primary || member,
      run: () => remove(bot),
    },
  ];
}

export const groupMenu = (store: Store, group: string, rename: (id: string) => void): MenuItem[] => [
  { icon: "rename", label: "重命名分组", run: () => rename(group) },
  { icon: "folderPlus", label: "新建分组", run: () => rename(store.newGroup()) },
  "divider",
  { icon: "trash", label: "删除分组", danger: true, run: () => store.deleteGroup(group) },
];

export const accountMenu = (onPanel: OnPanel, member: boolean): MenuItem[] => [
  { icon: "gauge", label: "用量", run: () => onPanel({ kind: "settings", focus: "usage" }) },
  ...(member
    ? []
    : [
        {
          icon: "phone",
          label: "管理你的设备",
          run: () => onPanel({ kind: "settings", focus: "devices" }),
        } as const,
      ]),
  "divider",
  { icon: "settings", label: "设置", run: () => onPanel({ kind: "settings" }) },
  { icon: "info", label: "新手引导", run: () => onPanel({ kind: "guide" }) },
  "divider",
  { icon: "signout", label: "断开这台设备", run: () => onPanel({ kind: "settings", focus: "connection" }) },
];
