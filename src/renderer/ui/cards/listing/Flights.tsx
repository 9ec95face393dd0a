import { useState } from "react";
import { type ListingItem, stillIn } from "../../../app/model/listings.ts";
import { Button } from "../../kit/Button.tsx";
import { useWords } from "../../kit/words.ts";
import { useOneOf } from "../one-of.ts";
import { Note } from "../parts/Frame.tsx";
import { useAnswers } from "./answering.ts";
import { FlightRow } from "./FlightRow.tsx";
import styles from "./Flights.module.css";
import { askReturn, bookBoth, bookOne, returnsFor } from "./flights.ts";
import type { ListingProps } from "./Listing.tsx";
import { ListingFrame, More } from "./Parts.tsx";

/** Flights to choose from: there, and back where the trip has a way back. */
export function Flights({ listing, place }: ListingProps) {
  const { items, returns = [], title, subtitle, returnTitle, returnSubtitle, source, more } = listing;
  const answers = useAnswers(listing, place);
  const { isGiven, isOff, early, answer, ask } = answers;
  // The Bot's result may replace what was asked for, with other flights.
  const out = useOneOf("flight", items, stillIn);
  const usable = out.one ? returnsFor(listing, items.indexOf(out.one)) : [];
  const [wanted, setReturning] = useWords("flight back wanted", false);
  const returning = wanted && usable.length > 0;
  const back = useOneOf("flight back", returning ? usable : undefined, stillIn);
  const [expanded, setExpanded] = useState<number>();

  const chosen = returning ? back : out;
  const book = out.one && (returning ? back.one && bookBoth(out.one, back.one) : bookOne(out.one));
  const search = out.one && usable.length === 0 ? askReturn(out.one, returnSubtitle) : undefined;
  const flights = returning ? usable : items;
  const [head, under] = returning ? [returnTitle, returnSubtitle] : [title, subtitle];
  const step = (on: boolean) => {
    setReturning(on);
    setExpanded(undefined);
  };
  const select = (item: ListingItem) => {
    // What goes with one flight out may not go with another.
    if (!returning) back.choose(undefined);
    chosen.choose(item);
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
            selected={item === chosen.one}
            expanded={index === expanded}
            onSelect={() => select(item)}
            onExpand={() => setExpanded(index === expanded ? undefined : index)}
          />
        ))}
      </ul>
      {!chosen.one && <Note tone="quiet">刚才选的航班已经不在里面了，重新选一班。</Note>}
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
        {returning && <Button onClick={() => step(false)}>返回</Button>}
        {!returning && returns.length > 0 && (
          <Button
            tone="main"
            disabled={!out.one || (search !== undefined && isOff(search))}
            early={search !== undefined && early}
            onClick={() => (search === undefined ? step(true) : ask(search))}
          >
            {search !== undefined && isGiven(search) ? "已请 Bot 查返程" : "选择返程航班"}
          </Button>
        )}
        {returns.length === 0 && more && <More more={more} answers={answers} />}
        {(returning || returns.length === 0) && (
          <Button tone="main" disabled={!book || isOff(book)} early={early} onClick={() => answer(book!)}>
            {book && isGiven(book) ? "已交给 Bot" : "预订航班"}
          </Button>
        )}
      </footer>
    </ListingFrame>
  );
}
