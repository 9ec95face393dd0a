import type { ComponentType, ReactNode } from "react";
import type { Card } from "../../app/model/cards.ts";
import type { CardPlace, CardProps } from "./card-place.ts";
import { loaded } from "./loaded.tsx";

/** By kind: about how tall the card is, and where its code comes from when the first of the kind is shown. */
const kinds: { [K in Card["kind"]]: (props: CardProps<K>) => ReactNode } = {
  publish: loaded(300, async () => (await import("./Publish.tsx")).PublishCard),
  connect: loaded(64, async () => (await import("./Connect.tsx")).ConnectCard),
  takeover: loaded(190, async () => (await import("./Takeover.tsx")).TakeoverCard),
  page: loaded(130, async () => (await import("./Page.tsx")).PageCard),
  draft: loaded(220, async () => (await import("./Draft.tsx")).DraftCard),
  secure: loaded(340, async () => (await import("./Secure.tsx")).SecureCard),
  secret: loaded(150, async () => (await import("./Secret.tsx")).SecretCard),
  mcp: loaded(64, async () => (await import("./Mcp.tsx")).McpCard),
  buy: loaded(360, async () => (await import("./Buy.tsx")).BuyCard),
  bot: loaded(64, async () => (await import("./Bot.tsx")).BotCard),
  routine: loaded(64, async () => (await import("./Routine.tsx")).RoutineCard),
  suggest: loaded(140, async () => (await import("./Suggest.tsx")).SuggestCard),
  skill: loaded(140, async () => (await import("./Skill.tsx")).SkillCard),
  chart: loaded(250, async () => (await import("./chart/Chart.tsx")).ChartCard),
  shipment: loaded(200, async () => (await import("./results/Shipment.tsx")).ShipmentCard),
  order: loaded(180, async () => (await import("./results/Order.tsx")).OrderCard),
  reservation: loaded(170, async () => (await import("./results/Reservation.tsx")).ReservationCard),
  event: loaded(150, async () => (await import("./results/Event.tsx")).EventCard),
  posts: loaded(240, async () => (await import("./results/Posts.tsx")).PostsCard),
  finance: loaded(420, async () => (await import("./results/Finance.tsx")).FinanceCard),
  portfolio: loaded(400, async () => (await import("./results/Portfolio.tsx")).PortfolioCard),
  tickets: loaded(320, async () => (await import("./results/Tickets.tsx")).TicketsCard),
  quotes: loaded(420, async () => (await import("./results/Quotes.tsx")).QuotesCard),
  listing: loaded(260, async () => (await import("./listing/Listing.tsx")).ListingCard),
  weather: loaded(460, async () => (await import("./weather/Weather.tsx")).WeatherCard),
  task: loaded(150, async () => (await import("./Task.tsx")).TaskCard),
  link: loaded(84, async () => (await import("./Link.tsx")).LinkCard),
};

/** One card of a chat; one that a later version made shows itself as a link. */
export function CardView({ card, place }: { card: Card; place: CardPlace }) {
  const View = (kinds[card.kind] ?? kinds.link) as ComponentType<CardProps<Card["kind"]>>;
  return <View card={card} place={place} />;
}
