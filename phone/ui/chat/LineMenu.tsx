import type { ChatLine } from "../../../src/renderer/app/model/lines.ts";
import { isMessage, writtenIn } from "../../../src/renderer/app/model/written.ts";
import { mineOf, reactionKey } from "../../../src/renderer/app/surroundings/reactions.ts";
import type { Point } from "../../../src/renderer/ui/kit/Menu.tsx";
import { useOps } from "../../store/store.ts";
import { MessageMenu } from "../kit/MessageMenu.tsx";

/** What can be done with a message. */
export function LineMenu({
  chat,
  at,
  line,
  onClose,
}: {
  chat: string;
  at: Point;
  line: ChatLine;
  onClose(): void;
}) {
  const store = useOps();
  if (!isMessage(line)) return null;
  const { id } = line;
  const text = writtenIn(line);
  const copy = (what: string) => () => void navigator.clipboard.writeText(what).catch(() => {});
  const mine = line.role === "bot" ? mineOf(reactionKey(chat, id), line.reaction) : undefined;
  const react = (emoji: string) => void store.react(chat, line, emoji === mine ? undefined : emoji);
  return (
    <MessageMenu
      at={at}
      onClose={onClose}
      marked={mine}
      {...(line.role === "bot" && { onReact: react })}
      groups={[
        [
          { icon: "reply", label: "回复", run: () => store.reply(chat, { id, text }) },
          ...(line.role === "bot"
            ? [{ icon: "unread", label: "标为未读", run: () => store.markUnread(chat) } as const]
            : []),
        ],
        [
          { icon: "copy", label: "复制", run: copy(text) },
          { icon: "id", label: "复制消息 ID", run: copy(id) },
        ],
      ]}
    />
  );
}
