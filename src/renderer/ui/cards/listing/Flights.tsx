import { useState } from "react";
import { Button } from "../../kit/Button.tsx";
import { useOneAnswer } from "./answering.ts";
import { FlightRow } from "./FlightRow.tsx";
import styles from "./Flights.module.css";
import { askReturn, bookBoth, bookOne, returnsFor } from "./flights.ts";
import type { ListingProps } from "./Listing.tsx";
import { ListingFrame, More } from "./Parts.tsx";

/** Flights to choose from: there, and back where the trip has a way back. */
export function Flights({ listing, place }: ListingProps) {
  const { items, returns = [], title, subtitle, returnTitle, returnSubtitle, source, more } = listing;
  const one = useOneAnswer(place);
  const { given, off, early, answer } = one;
  const [out, setOut] = useState(0);
  const [back, setBack] = useState<number>();
  const [expanded, setExpanded] = useState<number>();

  // The Bot's result may replace what was asked for, with fewer flights.
  const chosen = Math.min(out, items.length - 1);
  const usable = returnsFor(listing, chosen);
  const returning = back !== undefined && usable.length > 0;
  const picked = Math.min(back ?? 0, usable.length - 1);
  const flights = returning ? usable : items;
  const [head, under] = returning ? [returnTitle, returnSubtitle] : [title, subtitle];
  const step = (next?: number) => {
    setBack(next);
    setExpanded(undefined);
  };

  return (
    <ListingFrame label={title || "航班"}>
      {(head || under) && (
        <header className={styles.head}>
          {head && <b>{head}</b>}
          {under && <small>{under}</small>}
        </header>
      )}
      <ul key={returning ? "back" : "out"} className={styles.flights}>
        {flights.map((item, index) => (
          <FlightRow
            key={index}
            item={item}
            selected={index === (returning ? picked : chosen)}
            expanded={index === expanded}
            onSelect={() => (returning ? setBack(index) : setOut(index))}
            onExpand={() => setExpanded(index === expanded ? undefined : index)}
          />
        ))}
      </ul>
      <footer className={styles.foot}>
        {returns.length > 0 ? (
          <span
            className={styles.steps}
            role="img"
            aria-label={returning ? "第 2 步，共 2 步" : "第 1 步，共 2 步"}
          >
            <i data-on={!returning || undefined} />
            <i data-on={returning || undefined} />
          </span>
        ) : (
          <small>{source}</small>
        )}
        {returning && <Button onClick={() => step()}>返回</Button>}
        {!returning && returns.length > 0 && (
          <Button
            tone="main"
            disabled={usable.length === 0 && off}
            early={usable.length === 0 && early}
            onClick={() =>
              usable.length > 0 ? step(0) : answer("返程", askReturn(items[chosen]!, returnSubtitle))
            }
          >
            {given === "返程" ? "已请 Bot 查返程" : "选择返程航班"}
          </Button>
        )}
        {returns.length === 0 && more && <More more={more} one={one} />}
        {(returning || returns.length === 0) && (
          <Button
            tone="main"
            disabled={off}
            early={early}
            onClick={() =>
              answer("预订", returning ? bookBoth(items[chosen]!, usable[picked]!) : bookOne(items[chosen]!))
            }
          >
            {given === "预订" ? "已交给 Bot" : "预订航班"}
          </Button>
        )}
      </footer>
    </ListingFrame>
  );
}
