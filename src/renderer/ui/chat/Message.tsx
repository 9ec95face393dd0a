import type { BotLine, UserLine } from "../../app/model/lines.ts";
import { leadsBack } from "../../app/model/quoted.ts";
import { followed } from "../../app/model/running-words.ts";
import { keyOf } from "../../app/model/session-keys.ts";
import { said } from "../../app/model/text.ts";
import { groups, justLanded, mineOf, reactionKey, useReactions } from "../../app/surroundings/reactions.ts";
import { usePage } from "../kit/page.ts";
import { accessOf, assetsOf, textOf } from "../message/access.ts";
import { BotBody, type BotBodyProps } from "../message/BotBody.tsx";
import { chipsWidth, looking as eyes } from "../message/chips.ts";
import { QuotePill } from "../message/QuotePill.tsx";
import { ReactionRow } from "../message/ReactionRow.tsx";
import { SendNote } from "../message/SendNote.tsx";
import { Tools } from "../message/Tools.tsx";
import { UserBody } from "../message/UserBody.tsx";
import { takeBack } from "./actions.ts";
import { showQuoted } from "./jumps.ts";
import { RoutineTag } from "./RoutineTag.tsx";
import { useLive } from "./Running.tsx";
import type { Row } from "./rows.ts";
import { useView } from "./view.ts";

/** What a Bot said, or still says in this session: further words draw nothing else again. */
function Written({ session, ...body }: BotBodyProps & { session?: string }) {
  const turn = useLive(session);
  return <BotBody {...body} text={turn ? followed(said(turn.text)) : body.text} />;
}

interface BotMessageProps {
  line: BotLine;
  running?: Row["running"];
}

export function BotMessage({ line, running }: BotMessageProps) {
  const view = useView();
  const { chat, room, store } = view;
  const { routine } = line;
  const key = reactionKey(chat, line.id);
  useReactions(key);
  const chips = groups(key, line.reaction === undefined ? undefined : { emoji: line.reaction, mine: true });
  const access = accessOf(store, chat, line);
  const { read, onSave } = access;
  const react = (emoji?: string) => store.react(chat, line, emoji);
  // The line that comes to hold what a reply has said takes over what is drawn of it: both are the same elements.
  const body: BotBodyProps = running
    ? { text: followed(line.text) }
    : {
        text: textOf(line),
        assets: assetsOf(line),
        home: key,
        ...access,
        onOpen: (asset) =>
          view.set({ file: { name: asset.name, load: () => read(asset), save: () => onSave(asset) } }),
        onMedia: (asset, autoPlay) => view.set({ media: { line, at: asset, autoPlay } }),
        badge: (
          <ReactionRow
            groups={chips}
            side="bot"
            reactKey={key}
            landed={(emoji) => justLanded(key, emoji)}
            onToggle={(emoji) => react(emoji === mineOf(key, line.reaction) ? undefined : emoji)}
          />
        ),
        tools: (text, last) => (
          <Tools
            side="bot"
            text={text}
            id={line.id}
            reaction={mineOf(key, line.reaction)}
            onReact={react}
            onReply={() => store.reply(chat, { id: line.id, text })}
            shifted={last ? chipsWidth(chips) : 0}
          />
        ),
      };
  return (
    <>
      {routine !== undefined && !room && (
        <RoutineTag
          bot={chat}
          routine={routine}
          onOpen={() => view.set({ over: { kind: "routine", id: routine } })}
        />
      )}
      <Written session={running === "grows" ? keyOf(chat) : undefined} {...body} />
    </>
  );
}

export function UserMessage({ line, looking = false }: { line: UserLine; looking?: boolean }) {
  const view = useView();
  const { sent } = usePage();
  const { chat, store } = view;
  const key = reactionKey(chat, line.id);
  useReactions(key);
  const reaction = line.reaction ?? (looking ? eyes : undefined);
  const chips = groups(key, reaction === undefined ? undefined : { emoji: reaction, mine: false });
  return (
    <>
      {line.quote !== undefined && (
        <QuotePill
          text={line.quote}
          onOpen={leadsBack(line.quote) ? () => showQuoted(view, line, sent) : undefined}
        />
      )}
      <UserBody
        chat={chat}
        line={line}
        onMedia={(at, autoPlay) => view.set({ media: { line, at, autoPlay } })}
        onOpen={(file) => view.set({ file })}
        badge={
          <ReactionRow groups={chips} side="user" reactKey={key} landed={(emoji) => justLanded(key, emoji)} />
        }
        tools={(text) => (
          <Tools
            side="user"
            text={text}
            id={line.id}
            onReply={() => store.reply(chat, { id: line.id, text })}
            shifted={chipsWidth(chips)}
          />
        )}
      />
      {line.send && (
        <SendNote
          send={line.send}
          onResend={() => store.resend(chat, line.id)}
          onDiscard={() => takeBack(view, line.id)}
        />
      )}
    </>
  );
}
