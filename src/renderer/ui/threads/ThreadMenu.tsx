import { othersThan } from "../../app/model/bots.ts";
import { type ChatLine, isUnsent, lastAsked, type UserLine } from "../../app/model/lines.ts";
import { idOf } from "../../app/model/session-keys.ts";
import { isMessage, type Message, shownIn, writtenIn } from "../../app/model/written.ts";
import { useOps } from "../../app/store/store.ts";
import { useActing } from "../kit/acting.ts";
import { type Point, PopMenu } from "../kit/Menu.tsx";
import { usePage } from "../kit/page.ts";
import { accessIn, assetsOf } from "../message/access.ts";
import { fileOf } from "../message/bytes.ts";
import { copyItems, fileItems, grouped, type MessageFile } from "../message/menu-items.ts";
import { mimeOf } from "../message/names.ts";

export interface Asked {
  at: Point;
  line: string;
  /** Which of its pictures was pressed. */
  picture?: number;
}

interface ThreadMenuProps {
  threadKey: string;
  title: string;
  asked: Asked;
  lines: readonly ChatLine[];
  /** The last question can be put anew. */
  idle: boolean;
  onReply(words: string): void;
  onRewrite(line: UserLine): void;
  onDelete(line: Message): void;
  onClose(): void;
}

/** What can be done with a message of a thread. */
export function ThreadMenu(props: ThreadMenuProps) {
  const { threadKey, title, asked, lines, idle, onReply, onRewrite, onDelete, onClose } = props;
  const store = useOps();
  const { host, follow } = usePage();
  const { act } = useActing();
  const line = lines.find(({ id }) => id === asked.line);
  if (!line || !isMessage(line)) return null;
  const files = filesIn(line);
  const { bots, prefs } = store.snapshot();
  const others = othersThan(idOf(threadKey), bots, prefs.hidden);

  function filesIn(line: Message): MessageFile[] {
    if (line.role === "user") return [];
    const { read, onSave } = accessIn({ host }, threadKey, line);
    return assetsOf(line).map((asset) => ({
      image: asset.image,
      read: async () => fileOf(asset.name, await read(asset), mimeOf(asset.name)),
      save: () => onSave(asset),
    }));
  }

  function forward(line: Message, target: string): void {
    const who = line.role === "user" ? "我" : (bots.find(({ id }) => id === idOf(threadKey))?.name ?? "Bot");
    store.forward(target, [{ from: `${who}（在线程「${title}」里）`, text: shownIn(line) }]);
    if (line.files.length > 0)
      store.fault(target, "线程里的文件没有一起转过来，要的话请存下来，在这里重新添加。");
    // A chat's own window shows no other.
    follow(`halvexbot://bot?id=${target}`);
  }

  const rewritten = idle && line.role === "user" && line === lastAsked(lines);
  const again = idle && line.role === "bot" && line === lines.findLast(isMessage);
  return (
    <PopMenu
      at={asked.at}
      label="消息菜单"
      items={grouped([
        [{ icon: "reply", label: "回复", run: () => onReply(writtenIn(line)) }, ...copyItems(line)],
        fileItems(host, act, files, asked.picture),
        [
          others.length > 0 && {
            icon: "forward",
            label: "转给…",
            items: others.map(({ id, name }) => ({ label: name, run: () => forward(line, id) })),
          },
          // What did not get through is taken back below it.
          !isUnsent(line) && { icon: "trash", label: "删除", danger: true, run: () => onDelete(line) },
        ],
        [
          rewritten && { icon: "pencil", label: "改写这条", run: () => onRewrite(line) },
          again && {
            icon: "refresh",
            label: "重新回答",
            // Unlike a chat, a thread shows no other versions.
            hint: "替换这一条",
            run: () => void act("again", () => store.retryThread(threadKey), undefined, "没弄成"),
          },
        ],
      ])}
      onClose={onClose}
    />
  );
}
