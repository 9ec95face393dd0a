import { isOwner } from "../../../../shared/link.ts";
import { cut } from "../../../../shared/read.ts";
import { type Message, shownIn, writtenIn } from "../../../app/model/written.ts";
import type { PageAccess } from "../../kit/page.ts";
import { copyItems, fileItems, type Items } from "../../message/menu-items.ts";
import { type Act, hideLines, othersOf, regenerate, rewrite } from "../actions.ts";
import { askedBefore, followers } from "../again.ts";
import { referenceTo } from "../message-text.ts";
import { filesOf } from "../pictures.ts";
import type { View } from "../view.ts";
import type { Over } from "./over.ts";

/** What can be done with a message, in groups. */
export function messageItems(
  view: View,
  page: PageAccess,
  act: Act,
  over: Extract<Over, { kind: "message" }>,
): Items[] {
  const { chat, room, store } = view;
  const { at, line, picture } = over;
  const { id } = line;
  const { pinned } = store.snapshot();
  const text = shownIn(line);
  const isPinned = pinned[chat]?.some((pin) => pin.id === id) ?? false;

  return [
    [
      { icon: "reply", label: "回复", run: () => store.reply(chat, { id, text: writtenIn(line) }) },
      // The gateway knows nothing yet of a message that is on its way.
      !room &&
        !(line.role === "user" && line.send) && {
          icon: "thread",
          label: "在线程里回复",
          run: () => view.set({ over: { kind: "thread", source: { id, text: writtenIn(line) } } }),
        },
      ...copyItems(line),
    ],
    fileItems(store.host, act, filesOf(view, page, line), picture),
    [
      othersOf(view).length > 0 && {
        icon: "forward",
        label: "转给…",
        run: () => view.set({ over: { kind: "forward", at, ids: [id] } }),
      },
      isPinned
        ? { icon: "unpin", label: "取消置顶", run: () => store.pinLine(chat, line, "", false) }
        : {
            icon: "pin",
            label: "置顶",
            run: () => store.pinLine(chat, line, cut(text.replace(/\s+/g, " "), 300)),
          },
      !room && {
        icon: "note",
        label: "存为参考",
        run: () => view.send(referenceTo(line)),
      },
      { icon: "check", label: "选择", run: () => view.set({ selection: [id] }) },
      { icon: "trash", label: "删除", danger: true, run: () => hideLines(view, [id]) },
    ],
    room || store.busy(chat) ? [] : againItems(view, act, line),
  ];
}

function againItems(view: View, act: Act, line: Message): Items {
  const { chat, store } = view;
  const { lines, hiddenLines, link } = store.snapshot();
  const [all, hidden] = [lines[chat], hiddenLines[chat]];
  const asked = line.role === "user" ? !line.send && line.id : askedBefore(all, hidden, line.id);
  // The way back to what follows is the owner's alone.
  if (!asked || (!isOwner(link) && followers(all, hidden, asked) > 0)) return [];
  return line.role === "user"
    ? [{ icon: "pencil", label: "改写这条", run: () => rewrite(view, act, asked) }]
    : [{ icon: "refresh", label: "重新回答", run: () => regenerate(view, act, asked) }];
}
