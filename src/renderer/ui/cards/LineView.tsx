import type { ComponentType, ReactNode } from "react";
import type { BotLine, ChatLine, ThreadLine, UserLine } from "../../app/model/lines.ts";
import { isRoom } from "../../app/model/rooms.ts";
import { WordButton } from "../kit/Button.tsx";
import { usePage } from "../kit/page.ts";
import { CardView } from "./CardView.tsx";
import type { CardPlace } from "./card-place.ts";
import styles from "./LineView.module.css";
import { AskCard, DeviceCard, FormCard, SessionsCard, TurnCard } from "./lines.tsx";

/** Where a line stands, be it a chat, a room or a thread, and what can be done from there. */
interface LinePlace extends CardPlace {
  /** Draws what the person or a Bot has said. */
  message(line: UserLine | BotLine): ReactNode;
  /** Draws a background task, where one can be opened. */
  task?(line: ThreadLine): ReactNode;
  /** The person's next message is for what the text names. */
  quote?(text: string): void;
  /** Adds to what the person is writing. */
  write?(text: string): void;
  /** The reply that used a device here has ended, and nothing tells any more what came of it. */
  over?: boolean;
}

type Line<R> = Extract<ChatLine, { role: R }>;

interface ViewProps<R> {
  line: Line<R>;
  place: LinePlace;
}

const views: { [R in ChatLine["role"]]: ComponentType<ViewProps<R>> } = {
  user: ({ line, place }) => place.message(line),
  bot: ({ line, place }) => place.message(line),
  thread: ({ line, place }) => place.task?.(line),
  card: ({ line, place }) => <CardView card={line.card} place={place} />,
  ask: ({ line, place: { chat, answer, live, send, write } }) => (
    <AskCard ask={line.ask} answer={answer} room={isRoom(chat)} open={live} onAnswer={send} onWrite={write} />
  ),
  form: ({ line: { form, answered }, place: { chat, answer, live, send } }) => (
    <FormCard
      form={form}
      answered={answered || answer !== undefined}
      answer={answer}
      room={isRoom(chat)}
      open={live}
      onSubmit={send}
    />
  ),
  turn: ({ line, place: { quote = () => {}, send } }) => (
    <TurnCard note={line.note} onQuote={quote} onSend={send} />
  ),
  sessions: ({ line, place: { quote = () => {}, write = () => {}, send } }) => (
    <SessionsCard board={line.board} onQuote={quote} onDraft={write} onSend={send} />
  ),
  device: DeviceLine,
  notice: ({ line: { text, undo }, place: { live, send } }) => (
    <p className={styles.notice}>
      {text}
      {undo && live && <WordButton onClick={() => send(undoSkills)}>撤销</WordButton>}
    </p>
  ),
  steps: () => null,
};

/** What a line shows, wherever it stands: for each role there is one view. */
export function LineView({ line, place }: { line: ChatLine; place: LinePlace }) {
  const View = views[line.role] as ComponentType<{ line: ChatLine; place: LinePlace }>;
  return <View line={line} place={place} />;
}

const undoSkills = "撤销刚才自动记下的技能改动";

const unheard = { state: "failed", note: "停下来了，没有等到结果" } as const;

function DeviceLine({ line: { use }, place: { over } }: ViewProps<"device">) {
  const { follow } = usePage();
  return (
    <DeviceCard
      use={over ? { ...use, ...unheard } : use}
      onSettings={() => follow("halvexbot://settings?id=permissions")}
    />
  );
}
