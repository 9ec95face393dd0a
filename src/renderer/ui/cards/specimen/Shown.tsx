import { useState } from "react";
import type { Card } from "../../../app/model/cards.ts";
import { WordsOf } from "../../kit/words.ts";
import { CardView } from "../CardView.tsx";
import type { CardPlace } from "../card-place.ts";

interface ShownProps extends Partial<CardPlace> {
  card: Card;
}

/** A card in a chat of its own, with what it last said to the Bot beneath. */
export function Shown({ card, ...place }: ShownProps) {
  const [answer, setAnswer] = useState<string>();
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
            openEntry: (entry) => setAnswer(`(${entry === "all" ? entry : entry.name})`),
            openBot: setAnswer,
            watch: () => {},
            publish: async () => "https://bots.example/bot/weekly",
            ...place,
          }}
        />
        {answer && <small>{answer}</small>}
      </div>{" "}
    </WordsOf>
  );
}
