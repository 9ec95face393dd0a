import { useState } from "react";
import type { Listing, ListingItem } from "../../../app/model/listings.ts";
import { Button, IconButton } from "../../kit/Button.tsx";
import { Sheet, SheetFrame } from "../../kit/Sheet.tsx";
import { useBeginning } from "../beginning.ts";
import { joined } from "../parts/card-texts.ts";
import { useAnswers } from "./answering.ts";
import { logoFrame } from "./FlightRow.tsx";
import { daysLater, logoOf, rulesOf } from "./flights.ts";
import { useHeld } from "./held.ts";
import styles from "./Itinerary.module.css";
import type { ListingProps } from "./Listing.tsx";
import { heldText, said } from "./listing-texts.ts";
import { ListingFrame, Thumb } from "./Parts.tsx";

const soonMs = 300_000;

/** A trip that can be booked, at a price that is held for a while. */
export function Itinerary({ listing, place }: ListingProps) {
  const { title, subtitle, items, booking = {} } = listing;
  const { isGiven, isOff, early, answer, ask } = useAnswers(listing, place);
  const [open, setOpen] = useState(false);
  const [frame, leads] = useBeginning();
  const left = useHeld(booking.validUntil);
  const expired = booking.expired === true || left === 0;
  const [next, text] = expired
    ? (["重新搜索", `重新搜一遍 ${title}${subtitle && `（${subtitle}）`} 的票价`] as const)
    : (["继续预订", `确认预订 ${title}，总计 ${booking.total ?? ""}，继续`] as const);

  function go() {
    if (!open && !expired && leads()) return;
    setOpen(false);
    (expired ? ask : answer)(text);
  }
  const actions = (
    <>
      <Button onClick={() => setOpen(!open)}>{open ? "关闭" : "完整详情"}</Button>
      <Button tone="main" disabled={isOff(text)} early={early} onClick={go}>
        {isGiven(text) ? "已发给 Bot" : next}
      </Button>
    </>
  );

  return (
    <ListingFrame label={title || "行程"} ref={frame}>
      <header className={styles.head}>
        <b>{title}</b>
        {subtitle && <small>{subtitle}</small>}
      </header>
      <ul className={styles.legs}>
        {items.map((leg, index) => (
          <li key={index}>
            <Thumb src={logoOf(leg)} label={said(leg.airline)} frame={logoFrame} whole />
            <span>
              <b>
                {said(leg.depart)} → {said(leg.arrive)}
                {daysLater(leg) && <sup> {daysLater(leg)}</sup>}
              </b>
              <small>{joined(said(leg.date), said(leg.flight), said(leg.duration))}</small>
            </span>
          </li>
        ))}
      </ul>
      <dl className={styles.price}>
        <dt>总计</dt>
        <dd>
          <b>{booking.total ?? "–"}</b>
          {expired ? (
            <small data-tone="error">⚠︎ 此价格已过期</small>
          ) : (
            left !== undefined && (
              <small data-tone={left <= soonMs ? "soon" : undefined}>{heldText(left)}</small>
            )
          )}
        </dd>
        {booking.fare && (
          <>
            <dt>票价</dt>
            <dd>
              {booking.fare}
              {booking.fareNote && <small>{booking.fareNote}</small>}
            </dd>
          </>
        )}
      </dl>
      <footer className={styles.foot}>{actions}</footer>
      {open && (
        <Sheet label="行程详情" onClose={() => setOpen(false)}>
          <SheetFrame width={460} className={styles.sheet}>
            <header className={styles.top}>
              <div className={styles.head}>
                <b>{title}</b>
                <small>{joined(said(items[0]!.airline), subtitle)}</small>
              </div>
              <IconButton name="close" label="关闭" onClick={() => setOpen(false)} />
            </header>
            <div className={styles.whole}>
              {items.map((leg, index) => (
                <Leg key={index} leg={leg} name={legName(index, items.length)} />
              ))}
              <Terms booking={booking} expired={expired} />
            </div>
            <footer className={styles.bottom}>
              <span>
                <b>{booking.total}</b>
                <small>总计</small>
              </span>
              {actions}
            </footer>
          </SheetFrame>
        </Sheet>
      )}
    </ListingFrame>
  );
}

const legName = (index: number, count: number): string =>
  index === 0 ? "去程" : index === count - 1 ? "返程" : `第 ${index + 1} 段`;

const Leg = ({ leg, name }: { leg: ListingItem; name: string }) => (
  <section>
    <h4>{joined(name, said(leg.date))}</h4>
    <div className={styles.leg}>
      <b>{said(leg.depart)}</b>
      <span>
        <b>{said(leg.from)}</b> {said(leg.fromName)}
      </span>
      <small>{joined(said(leg.duration), said(leg.flight), said(leg.aircraft))}</small>
      <b>{said(leg.arrive)}</b>
      <span>
        <b>{said(leg.to)}</b> {said(leg.toName)}
      </span>
    </div>
  </section>
);

function Terms({ booking, expired }: { booking: NonNullable<Listing["booking"]>; expired: boolean }) {
  const { baggage, change, refund, fare = "", base, taxes, total } = booking;
  const rules = rulesOf({ baggage, change, refund });
  return (
    <>
      {rules.length > 0 && (
        <section>
          <h4>票价 · {fare}</h4>
          <Rows rows={rules} />
        </section>
      )}
      <section>
        <h4>价格</h4>
        <Rows
          rows={[
            ...(base ? [["票价", base] as const] : []),
            ...(taxes ? [["税费", taxes] as const] : []),
            ["总计", total ?? ""],
          ]}
          strong="总计"
        />
        {expired && <span className={styles.expired}>此价格已过期</span>}
      </section>
    </>
  );
}

const Rows = ({ rows, strong }: { rows: readonly (readonly [string, string])[]; strong?: string }) => (
  <dl className={styles.rows}>
    {rows.map(([label, value]) => (
      <div key={label}>
        <dt>{label}</dt>
        <dd data-strong={label === strong || undefined}>{value}</dd>
      </div>
    ))}
  </dl>
);
