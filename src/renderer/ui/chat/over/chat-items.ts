import { isOwner } from "../../../../shared/link.ts";
import { keyOf } from "../../../app/model/session-keys.ts";
import type { MenuItem } from "../../kit/Menu.tsx";
import { macAbilities } from "../../kit/mac.ts";
import { type Act, exportChat } from "../actions.ts";
import type { View } from "../view.ts";

/** What can be done with the whole chat, in groups. */
export function chatItems(view: View, act: Act): MenuItem[][] {
  const { chat, room, store, onPanel } = view;
  const { link, defaultId } = store.snapshot();
  const own = isOwner(link);
  const open = (over: NonNullable<ReturnType<View["get"]>["over"]>) => () => view.set({ over });
  const groups: (MenuItem | false)[][] = [
    [
      {
        icon: "info",
        label: room ? "群资料" : "查看资料",
        run: () => onPanel({ kind: "profile", id: chat }),
      },
      own && { icon: "rename", label: "重命名", run: open({ kind: "rename" }) },
      { icon: "search", label: "在聊天中查找", run: () => view.set({ finding: {} }) },
      { icon: "calendar", label: "跳到某一天…", run: open({ kind: "days" }) },
      !room && {
        icon: "folder",
        label: "资料库",
        run: () => onPanel({ kind: "profile", id: chat, page: "files" }),
      },
    ],
    macAbilities
      ? [
          { icon: "record", label: "记会议", run: () => view.record?.() },
          { icon: "note", label: "记过的会议…", run: open({ kind: "meetings" }) },
        ]
      : [],
    room
      ? []
      : [
          { icon: "download", label: "导出对话…", run: () => void exportChat(view, act, "save") },
          { icon: "copy", label: "拷贝整段对话", run: () => void exportChat(view, act, "copy") },
        ],
    [
      own && !room && { icon: "share", label: "分享为模板", run: open({ kind: "share" }) },
      {
        icon: "id",
        label: "复制 ID",
        run: () => void act("copy", () => store.host.copy(room ? chat : keyOf(chat)), undefined, "没复制成"),
      },
    ],
    own && !room
      ? [
          { icon: "clock", label: "对话的其他版本…", run: open({ kind: "versions" }) },
          { icon: "refresh", label: "重新开始对话", run: open({ kind: "fresh" }) },
        ]
      : [],
    [
      own &&
        chat !== defaultId && {
          icon: "trash",
          label: room ? "删除群聊" : "删除",
          danger: true,
          run: open({ kind: "remove" }),
        },
    ],
  ];
  return groups.map((items) => items.filter((item) => item !== false));
}
