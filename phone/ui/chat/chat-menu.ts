import type { Bot } from "../../../src/renderer/app/model/bots.ts";
import type { MenuRow } from "../../../src/renderer/ui/kit/Menu.tsx";
import { useMember } from "../../../src/renderer/ui/kit/page.ts";
import { useStore } from "../../store/store.ts";
import { useChrome } from "../app/chrome.ts";

interface ChatDeeds {
  profile(page?: "files"): void;
  rename(): void;
  find(): void;
  remove(): void;
}

/** What can be done with the open chat, also by the buttons that the application draws around the page. */
export function useChatMenu(bot: Bot, { profile, rename, find, remove }: ChatDeeds): MenuRow[][] {
  const [primary] = useStore(({ defaultId }) => defaultId === bot.id);
  const member = useMember();
  const deeds: Record<string, MenuRow & { wanted: boolean }> = {
    info: { icon: "info", label: bot.room ? "群资料" : "查看资料", run: () => profile(), wanted: true },
    rename: { icon: "rename", label: "重命名", run: rename, wanted: !member },
    find: { icon: "search", label: "在聊天中查找", run: find, wanted: true },
    files: { icon: "folder", label: "资料库", run: () => profile("files"), wanted: !bot.room },
    delete: {
      icon: "trash",
      label: bot.room ? "删除群聊" : "删除",
      danger: true,
      run: remove,
      wanted: !member && !primary,
    },
  };
  useChrome((id) => {
    const deed = id.startsWith("more:") ? deeds[id.slice(5)] : undefined;
    if (deed?.wanted) deed.run?.();
  });
  const wanted = (...names: string[]) => names.map((name) => deeds[name]!).filter((deed) => deed.wanted);
  return [wanted("info", "rename", "find", "files"), wanted("delete")];
}
