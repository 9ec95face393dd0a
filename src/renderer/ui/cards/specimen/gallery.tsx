import type { Card } from "../../../app/model/cards.ts";
import { historyOf } from "../../../app/model/history.ts";
import { galleryChat } from "../../../demo/world/seeds/gallery-chat.ts";
import { Shown } from "./Shown.tsx";

const wanted = new URLSearchParams(location.search).get("kind");

const cardsOf = (): Card[] =>
  historyOf("main")(galleryChat(Date.now())).flatMap((line) => ("card" in line ? [line.card] : []));

/** Every card that the practice world's chats show; with "?kind=chart", those of one kind. */
export const Gallery = () =>
  cardsOf()
    .filter(({ kind }) => (wanted ?? kind) === kind)
    .map((card, index) => <Shown key={index} card={card} />);
