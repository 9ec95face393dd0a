import type { ComponentType } from "react";
import type { Card } from "../../app/model/cards.ts";
import type { CardPlace, CardProps } from "./card-place.ts";
import { type Kind, kind, Loaded } from "./Loaded.tsx";

/** By kind: about how tall the card is, and where its code comes from when the first of the kind is shown. */
const kinds: { [K in Card["kind"]]?: Kind<CardProps<K>> } = {
  publish: kind(300, async () => (await import("./Publish.tsx")).PublishCard),
  connect: kind(64, async () => (await import("./Connect.tsx")).ConnectCard),
  takeover: kind(190, async () => (await import("./Takeover.tsx")).TakeoverCard),
  page: kind(130, async () => (await import("./Page.tsx")).PageCard),
  draft: kind(220, async () => (await import("./Draft.tsx")).DraftCard),
  secure: kind(340, async () => (await import("./Secure.tsx")).SecureCard),
  secret: kind(150, async () => (await import("./Secret.tsx")).SecretCard),
  mcp: kind(64, async () => (await import("./Mcp.tsx")).McpCard),
  buy: kind(360, async () => (await import("./Buy.tsx")).BuyCard),
  bot: kind(64, async () => (await import("./Bot.tsx")).BotCard),
  routine: kind(64, async () => (await import("./Routine.tsx")).RoutineCard),
  suggest: kind(140, async () => (await import("./Suggest.tsx")).SuggestCard),
  skill: kind(140, async () => (await import("./Skill.tsx")).SkillCard),
  chart: kind(250, async () => (await import("./chart/Chart.tsx")).ChartCard),
  shipment: kind(200, async () => (await import("./results/Shipment.tsx")).ShipmentCard),
  order: kind(180, async () => (await import("./results/Order.tsx")).OrderCard),
  reservation: kind(170, async () => (await import("./results/Reservation.tsx")).ReservationCard),
  event: kind(150, async () => (await import("./results/Event.tsx")).EventCard),
  posts: kind(240, async () => (await import("./results/Posts.tsx")).PostsCard),
  finance: kind(420, async () => (await import("./results/Finance.tsx")).FinanceCard),
  portfolio: kind(400, async () => (await import("./results/Portfolio.tsx")).PortfolioCard),
  tickets: kind(320, async () => (await import("./results/Tickets.tsx")).TicketsCard),
  quotes: kind(420, async () => (await import("./results/Quotes.tsx")).QuotesCard),
  listing: kind(260, async () => (await import("./listing/Listing.tsx")).ListingCard),
  weather: kind(460, async () => (await import("./weather/Weather.tsx")).WeatherCard),
  task: kind(150, async () => (await import("./Task.tsx")).TaskCard),
};

const link = kind(
  84,
  async () => (await import("./Link.tsx")).LinkCard as ComponentType<CardProps<Card["kind"]>>,
);

/** One card of a chat. */
export const CardView = ({ card, place }: { card: Card; place: CardPlace }) => (
  <Loaded
    key={card.kind}
    kind={(kinds[card.kind] ?? link) as Kind<CardProps<Card["kind"]>>}
    props={{ card, place }}
  />
);
