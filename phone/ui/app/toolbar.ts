/*
 * Works out the buttons around the page from the situation alone, without state or effects.
 * buttonsOf picks them by the first rule that fits, moreOf adds the menu of the open chat, and
 * toolbarOf disables all of them while a question is open.
 */
import { initials } from "../../../src/renderer/ui/kit/initials.ts";
import type { Toolbar, ToolbarItem } from "../../native.ts";

export interface Situation {
  /** The person has joined a gateway, and no guide covers everything. */
  inside: boolean;
  narrow: boolean;
  /** The phone lies on its side: its buttons stand beside the page. */
  rail: boolean;
  panel: boolean;
  /** A question or a menu wants an answer first, or a picture covers the page. */
  asked: boolean;
  inList: boolean;
  /** The open chat. */
  chat?: { room: boolean; primary: boolean };
  ready: boolean;
  member: boolean;
  device?: string;
}

const none: Toolbar = { leading: [], trailing: [], bottom: [] };

/**
 * `disabled` asks for a dimmed button under a panel, not for one that is dimmed at once.
 */
function moreOf({ chat, member, panel }: Situation, disabled: boolean): ToolbarItem[] {
  if (!chat) return [];
  const { room, primary } = chat;
  const menu: ToolbarItem[] = [
    { id: "more:info", label: room ? "群资料" : "查看资料", symbol: "info.circle" },
    ...(member ? [] : [{ id: "more:rename", label: "重命名", symbol: "pencil" }]),
    { id: "more:find", label: "在聊天中查找", symbol: "magnifyingglass" },
    ...(room ? [] : [{ id: "more:files", label: "资料库", symbol: "folder" }]),
    ...(member || primary
      ? []
      : [{ id: "more:delete", label: room ? "删除群聊" : "删除", symbol: "trash", danger: true }]),
  ];
  // On a wide page the button stays beside an open panel but is disabled. A narrow page passes
  // false, since a panel there leaves only the close button. Spreading false adds no key.
  return [{ id: "more", label: "更多", symbol: "ellipsis", menu, ...(disabled && panel && { disabled }) }];
}

/** The buttons that the application draws around the page. */
export function toolbarOf(now: Situation): Toolbar {
  const { leading, trailing, bottom } = buttonsOf(now);
  // Disables the buttons but keeps them in place, so nothing around the page moves while a
  // question is open.
  const off = (items: readonly ToolbarItem[]) =>
    now.asked ? items.map((item) => ({ ...item, disabled: true })) : items;
  return { leading: off(leading), trailing: off(trailing), bottom: off(bottom) };
}

function buttonsOf(now: Situation): Toolbar {
  const { inside, narrow, rail, panel, inList, chat, ready, member, device } = now;
  if (!inside) return none;
  // inList plays no part here: list and chat stand side by side, and only the chat has a menu.
  if (!narrow) return { ...none, trailing: moreOf(now, true) };
  if (panel) return { ...none, trailing: [{ id: "close", label: "关闭", symbol: "xmark" }] };
  // Without a chat there is nothing to go back from, so the list's buttons follow even when inList
  // is false.
  if (!inList && chat) {
    const back = { id: "back", label: "返回", symbol: "chevron.left" };
    const more = moreOf(now, false);
    return rail ? { ...none, trailing: [back, ...more] } : { ...none, leading: [back], trailing: more };
  }
  // A member sees the button but can't press it, just as when the link isn't ready.
  const make = {
    id: "new",
    label: "新建 Bot",
    symbol: "plus",
    ...((!ready || member) && { disabled: true }),
  };
  const search = { id: "search", label: "搜索", symbol: "magnifyingglass" };
  const apps = {
    id: "apps",
    label: "连接应用",
    symbol: "square.grid.2x2",
    ...(!ready && { disabled: true }),
  };
  const account = { id: "account", label: "账户和设置", text: initials(device ?? ""), avatar: true };
  return rail
    ? { leading: [], trailing: [make, search], bottom: [apps, account] }
    : { leading: [account], trailing: [make], bottom: [apps, search] };
}
