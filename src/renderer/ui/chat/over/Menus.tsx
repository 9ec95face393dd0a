import { favorites, mineOf, reactionKey } from "../../../app/surroundings/reactions.ts";
import { useActing } from "../../kit/acting.ts";
import { IconButton } from "../../kit/Button.tsx";
import { PopMenu } from "../../kit/Menu.tsx";
import { usePage } from "../../kit/page.ts";
import { grouped } from "../../message/menu-items.ts";
import { ReactPicker } from "../../message/ReactPicker.tsx";
import { othersOf } from "../actions.ts";
import { forward } from "../choosing/forward.ts";
import { useView } from "../view.ts";
import { chatItems } from "./chat-items.ts";
import styles from "./Menus.module.css";
import { messageItems } from "./message-items.ts";
import type { Over } from "./over.ts";

type Of<K extends Over["kind"]> = Extract<Over, { kind: K }>;

export interface MenusProps {
  over: Of<"chat" | "message" | "emojis" | "forward">;
  onClose(): void;
}

export function Menus({ over, onClose }: MenusProps) {
  switch (over.kind) {
    case "chat":
      return <ChatMenu over={over} onClose={onClose} />;
    case "message":
      return <MessageMenu over={over} onClose={onClose} />;
    case "emojis":
      return <Emojis over={over} onClose={onClose} />;
    case "forward":
      return <ForwardMenu over={over} onClose={onClose} />;
  }
}

interface Props<K extends Over["kind"]> {
  over: Of<K>;
  onClose(): void;
}

function ChatMenu({ over: { at }, onClose }: Props<"chat">) {
  const view = useView();
  const { act } = useActing();
  return <PopMenu at={at} align="end" label="更多" items={grouped(chatItems(view, act))} onClose={onClose} />;
}

/** The picker opens upwards this close to the window's lower edge. */
const pickerRoom = 140;

function MessageMenu({ over, onClose }: Props<"message">) {
  const view = useView();
  const page = usePage();
  const { act } = useActing();
  const { at, line } = over;
  return (
    <PopMenu
      at={at}
      align="center"
      label="消息菜单"
      head={line.role === "bot" && <Reactions over={over} onClose={onClose} />}
      items={grouped(messageItems(view, page, act, over))}
      onClose={onClose}
    />
  );
}

function useReact({ line }: Of<"message" | "emojis">) {
  const { chat, store } = useView();
  const mine = mineOf(reactionKey(chat, line.id), line.reaction);
  return { mine, react: (emoji: string) => store.react(chat, line, emoji === mine ? undefined : emoji) };
}

/** The emojis at hand, above what else can be done; by keyboard they are reached beside the message. */
function Reactions({ over, onClose }: Props<"message">) {
  const view = useView();
  const { mine, react } = useReact(over);
  return (
    <div className={styles.reactions} role="toolbar" aria-label="回应">
      {favorites.bar().map((emoji) => (
        <button
          key={emoji}
          type="button"
          tabIndex={-1}
          aria-label={`回应 ${emoji}`}
          aria-pressed={emoji === mine}
          onClick={() => {
            react(emoji);
            onClose();
          }}
        >
          {emoji}
        </button>
      ))}
      <IconButton
        name="smilePlus"
        label="更多表情"
        size={34}
        side="top"
        tabIndex={-1}
        onClick={() => view.set({ over: { ...over, kind: "emojis" } })}
      />
    </div>
  );
}

function Emojis({ over, onClose }: Props<"emojis">) {
  const { mine, react } = useReact(over);
  const { at } = over;
  return (
    <ReactPicker
      at={at}
      up={innerHeight - at.y < pickerRoom}
      whole
      marked={mine ? [mine] : []}
      onPick={react}
      onClose={onClose}
    />
  );
}

function ForwardMenu({ over: { at, ids, above }, onClose }: Props<"forward">) {
  const view = useView();
  const page = usePage();
  return (
    <PopMenu
      at={at}
      align="center"
      side={above ? "top" : "bottom"}
      label="转给"
      items={othersOf(view).map(({ id, name }) => ({
        icon: "forward",
        label: name,
        run: () => forward(view, page, id, ids),
      }))}
      onClose={onClose}
    />
  );
}
