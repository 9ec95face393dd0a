/*
 * Draws one card in a live place without a real chat. What the card sends or opens is kept in
 * state, goes back to it as `answer` and is printed beneath.
 */
import { useState } from "react";
import type { Card } from "../../../app/model/cards.ts";
import type { Blueprint } from "../../../app/model/template.ts";
import { WordsOf } from "../../kit/words.ts";
import { CardView } from "../CardView.tsx";
import type { CardPlace } from "../card-place.ts";

/**
 * Every template request gets this same one, whatever the card asks for.
 */
const weekly: Blueprint = {
  kind: "halvex-bot-template",
  version: 1,
  name: "周报助手",
  look: { shape: "halvex", color: "ink" },
  about: "每周五把做完的事整理成一页。",
  files: { "AGENTS.md": "先列做完的，再列下周的，每条不超过一行。" },
  routines: [],
  skills: [],
};

/**
 * Members of the place given as props are spread last, so they win over the defaults below.
 */
interface ShownProps extends Partial<CardPlace> {
  card: Card;
}

/** A card in a chat of its own, with what it last said to the Bot beneath. */
export function Shown({ card, ...place }: ShownProps) {
  const [answer, setAnswer] = useState<string>();
  // Made once per mount, so redrawing after an answer keeps the same id, and two specimens do not
  // share one.
  const [id] = useState(() => crypto.randomUUID());
  return (
    <WordsOf value={id}>
      <div>
        {" "}
        <CardView
          card={card}
          place={{
            chat: "main",
            bot: "main",
            live: true,
            answer,
            send: setAnswer,
            // The parentheses tell an opened entry from words that were sent.
            openEntry: (entry) => setAnswer(`(${entry === "all" ? entry : entry.name})`),
            openBot: setAnswer,
            watch: () => {},
            templates: {
              templateOf: async () => weekly,
              publishTemplate: async () => "https://bots.example/bot/weekly",
            },
            ...place,
          }}
        />
        {answer && <small>{answer}</small>}
      </div>{" "}
    </WordsOf>
  );
}
