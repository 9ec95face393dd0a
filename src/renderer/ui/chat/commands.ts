import { useEffect, useMemo, useRef } from "react";
import { isOwner } from "../../../shared/link.ts";
import { keyOf } from "../../app/model/session-keys.ts";
import { useStore } from "../../app/store/store.ts";
import type { SlashCommand } from "../editor/Buttons.tsx";
import { useActing } from "../kit/acting.ts";
import { macAbilities } from "../kit/mac.ts";
import { type Act, exportChat, regenerate, rewrite } from "./actions.ts";
import { askedBefore } from "./again.ts";
import { useView, type View } from "./view.ts";

/** What can be typed after "/" in a Bot's chat, beside its skills. */
export function useCommands(): readonly SlashCommand[] | undefined {
  const view = useView();
  const { chat, room } = view;
  const [{ own, asked }] = useStore(({ link, live, lines, hiddenLines }) => ({
    own: isOwner(link),
    asked: live[keyOf(chat)] ? undefined : askedBefore(lines[chat], hiddenLines[chat]),
  }));
  const acting = useActing();
  const latest = useRef(acting);
  latest.current = acting;
  const { problem } = acting;
  useEffect(() => {
    if (!problem) return;
    view.set({ problem });
    return () => {
      if (view.get().problem === problem) view.set({ problem: "" });
    };
  }, [problem, view]);
  return useMemo(() => {
    const act: Act = (...what) => latest.current.act(...what);
    return room ? undefined : commandsOf(view, act, own, asked);
  }, [view, room, own, asked]);
}

/** `own`: the Bot is the person's own. `asked` is their last message, while it can be answered anew. */
function commandsOf(view: View, act: Act, own: boolean, asked?: string): SlashCommand[] {
  const { set } = view;
  const commands: (SlashCommand | false)[] = [
    own && {
      name: "new",
      label: "重新开始对话",
      icon: "refresh",
      run: () => set({ over: { kind: "fresh" } }),
    },
    asked !== undefined && {
      name: "retry",
      label: "重新回答上一条",
      icon: "refresh",
      run: () => regenerate(view, act, asked),
    },
    asked !== undefined && {
      name: "undo",
      label: "改写上一条",
      icon: "pencil",
      run: () => rewrite(view, act, asked),
    },
    own && {
      name: "branch",
      label: "对话的其他版本",
      icon: "clock",
      run: () => set({ over: { kind: "versions" } }),
    },
    { name: "find", label: "在聊天中查找", icon: "search", run: () => set({ finding: {} }) },
    { name: "date", label: "跳到某一天", icon: "calendar", run: () => set({ over: { kind: "days" } }) },
    { name: "select", label: "选择消息", icon: "check", run: () => set({ selection: [], page: undefined }) },
    { name: "export", label: "导出对话", icon: "download", run: () => exportChat(view, act, "save") },
    macAbilities && { name: "meeting", label: "记会议", icon: "record", run: () => view.record?.() },
  ];
  return commands.filter((command) => command !== false);
}
