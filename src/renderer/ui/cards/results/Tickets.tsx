import { useState } from "react";
import type { Ticket } from "../../../app/model/results.ts";
import { Copy } from "../../kit/Copy.tsx";
import type { CardProps } from "../card-place.ts";
import { Cover } from "../parts/Cover.tsx";
import { joined } from "../parts/card-texts.ts";
import { Frame, Note } from "../parts/Frame.tsx";
import { ticketDay } from "./days.ts";
import { More, ResultHead } from "./parts.tsx";
import styles from "./Tickets.module.css";
import { ticketsShown } from "./tickets.ts";

const ticketStatus: Record<Ticket["status"], string> = {
  upcoming: "待开演",
  done: "已完成",
  closed: "已关闭",
  refunded: "已退款",
};

/** Tickets: those still to come first, the others by year. */
export function TicketsCard({ card: { title, source, items, note } }: CardProps<"tickets">) {
  const [expanded, setExpanded] = useState(false);
  const { upcoming, years, hidden } = ticketsShown(items, expanded);
  const issued = items.filter(({ status }) => status === "done" || status === "upcoming").length;
  return (
    <Frame label={title}>
      <ResultHead
        icon="receipt"
        title={title}
        note={joined(
          source,
          `${items.length} 单`,
          `出票 ${issued} 单`,
          upcoming.length > 0 ? `${upcoming.length} 场待开演` : "没有待开演的",
        )}
      />
      {upcoming.length > 0 && <Section title="待开演" tickets={upcoming} />}
      {years.map(([year, tickets]) => (
        <Section key={year} title={year} tickets={tickets} />
      ))}
      {(hidden || expanded) && (
        <More expanded={expanded} onToggle={() => setExpanded(!expanded)}>
          显示全部 {items.length} 单
        </More>
      )}
      {note && <Note>{note}</Note>}
    </Frame>
  );
}

const Section = ({ title, tickets }: { title: string; tickets: readonly Ticket[] }) => (
  <section className={styles.section} aria-label={title}>
    <small>{title}</small>
    <ul>
      {tickets.map((ticket, index) => (
        <TicketRow key={index} ticket={ticket} />
      ))}
    </ul>
  </section>
);

function TicketRow({ ticket }: { ticket: Ticket }) {
  const { name, date, until, time, venue, seat, quantity, total, status, code, url } = ticket;
  const off = status === "closed" || status === "refunded";
  const when = `${ticketDay(date, until)}${time && ` ${time}`}`;
  return (
    <li className={styles.ticket} data-off={off || undefined}>
      <span className={styles.words}>
        <b title={name}>{name}</b>
        <small title={joined(when, venue, seat)}>{joined(when, venue, seat)}</small>
        {code && (
          <Copy className={styles.code} size={28} text={code} copied="已复制">
            票码 {code}
          </Copy>
        )}
      </span>
      <span className={styles.paid}>
        <span>
          {quantity > 0 && `${quantity} 张 `}
          {total}
        </span>
        <small data-on={status === "upcoming" || undefined}>{ticketStatus[status]}</small>
      </span>
      <Cover label={`打开「${name}」`} url={url} />
    </li>
  );
}
