import { host } from "../../../../shared/site.ts";
import type { ListingItem } from "../../../app/model/listings.ts";
import { WordButton } from "../../kit/Button.tsx";
import { Icon } from "../../kit/Icon.tsx";
import { open } from "../../kit/outside.ts";
import { joined } from "../parts/card-texts.ts";
import styles from "./Flights.module.css";
import { daysLater, logoOf, rulesOf } from "./flights.ts";
import { said } from "./listing-texts.ts";
import { Thumb } from "./Parts.tsx";

export const logoFrame = { width: 28, height: 28, borderRadius: 6, fontSize: 13 };

interface FlightRowProps {
  item: ListingItem;
  selected: boolean;
  expanded: boolean;
  onSelect(): void;
  onExpand(): void;
}

/** One flight to choose, and what else is known of it. */
export function FlightRow({ item, selected, expanded, onSelect, onExpand }: FlightRowProps) {
  const { from, to, depart, arrive } = item;
  const [airline, cabin, note, extra, price] = [
    item.airline,
    item.cabin,
    item.note,
    item.extra,
    item.price,
  ].map(said);
  const later = daysLater(item);
  return (
    <li className={styles.flight} data-selected={selected || undefined}>
      <button type="button" className={styles.pick} aria-pressed={selected} onClick={onSelect}>
        <Thumb src={logoOf(item)} label={airline} frame={logoFrame} whole />
        <span className={styles.middle}>
          <span>
            {/* Who books it says its number and day, too. */}
            <b>{airline}</b> <small>{joined(said(item.flight), cabin)}</small>
          </span>
          <span className={styles.times}>
            <small>{said(item.date)}</small>{" "}
            <span>
              <small>{said(from)}</small> {said(depart)}
            </span>{" "}
            <span>
              <small>→ {said(to)}</small> {said(arrive)}
              {later && <sup>{later}</sup>}
            </span>
          </span>
          {note && <span className={styles.warning}>{note}</span>}
        </span>
        <span className={styles.end}>
          <b>{extra || price}</b>
          <small>{joined(said(item.duration), said(item.stops), extra && price)}</small>
        </span>
      </button>
      <button
        type="button"
        className={styles.expand}
        aria-expanded={expanded}
        aria-label={expanded ? "收起详情" : "展开详情"}
        onClick={onExpand}
      >
        <Icon name="down" size={14} />
      </button>
      {expanded && <Details item={item} later={later} />}
    </li>
  );
}

function Details({ item, later }: { item: ListingItem; later: string }) {
  const { from, fromName, to, toName, depart, arrive, date, duration, aircraft, flight, url } = item;
  const machine = joined(said(aircraft), said(flight));
  const rules = rulesOf(item as Parameters<typeof rulesOf>[0]);
  return (
    <div className={styles.details}>
      {said(date) && <small>出发 · {said(date)}</small>}
      <ol className={styles.way}>
        <li>
          <b>{said(depart)}</b> · <b>{said(from)}</b> {said(fromName)}
        </li>
        {said(duration) && <li>{said(duration)}</li>}
        <li>
          <b>{said(arrive)}</b>
          {later && ` ${later}`} · <b>{said(to)}</b> {said(toName)}
        </li>
      </ol>
      {machine && <small>{machine}</small>}
      {rules.length > 0 && (
        <dl className={styles.rules}>
          {rules.map(([label, rule]) => (
            <div key={label}>
              <dt>{label}</dt>
              <dd>{rule}</dd>
            </div>
          ))}
        </dl>
      )}
      {url && (
        <WordButton title={host(url)} onClick={() => open(url)}>
          在来源网站查看
        </WordButton>
      )}
    </div>
  );
}
