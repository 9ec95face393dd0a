import { useMemo, useRef, useState } from "react";
import type { Listing, ListingItem } from "../../../app/model/listings.ts";
import { IconButton } from "../../kit/Button.tsx";
import { PriceMap } from "../map/PriceMap.tsx";
import { pinsOf } from "../map/projection.ts";
import { joined } from "../parts/card-texts.ts";
import styles from "./HotelPage.module.css";
import { countOf, lineOf, said } from "./listing-texts.ts";
import { Thumb } from "./Parts.tsx";

interface AllHotelsProps {
  listing: Listing;
  /** The one that they looked at is no longer among them. */
  gone: boolean;
  onBack(): void;
  onPick(hotel: ListingItem): void;
}

/** All hotels of a listing, in a list and on a map. */
export function AllHotels({ listing, gone, onBack, onPick }: AllHotelsProps) {
  const { title, subtitle, items } = listing;
  const pins = useMemo(() => pinsOf(items), [items]);
  const [picked, setPicked] = useState<number>();
  const [wide, setWide] = useState(false);
  const list = useRef<HTMLDivElement>(null);

  function select(id: number) {
    setPicked(id);
    setWide(false);
    requestAnimationFrame(() =>
      list.current?.children[id]?.scrollIntoView({ behavior: "smooth", block: "center" }),
    );
  }

  return (
    <article className={styles.all} aria-label="酒店">
      <IconButton name="back" label="返回" onClick={onBack} />
      <header>
        <h2>为你精选的 {countOf(listing)} 家酒店</h2>
        {(title || subtitle) && <p>{joined(title, subtitle)}</p>}
        {gone && <p role="status">刚才那家已经不在里面了，重新选一家。</p>}
      </header>
      <div className={styles.body} data-wide={wide || undefined} data-alone={pins.length === 0 || undefined}>
        {!wide && (
          <div className={styles.list} ref={list}>
            {items.map((item, index) => (
              <button
                type="button"
                key={index}
                data-picked={index === picked || undefined}
                // A row that only comes to lie under the pointer, after a pin was chosen, is not meant.
                onPointerMove={() => setPicked(index)}
                onClick={() => onPick(item)}
              >
                <Thumb src={item.image} frame={{ width: 104, height: 104, borderRadius: 9 }} />
                <span>
                  <b>{said(item.name)}</b>
                  <small>{lineOf("hotels", item)}</small>
                  {said(item.address) && <small>{said(item.address)}</small>}
                </span>
              </button>
            ))}
          </div>
        )}
        {pins.length > 0 && (
          <div className={styles.beside}>
            <PriceMap
              pins={pins}
              selected={picked}
              onSelect={select}
              height={wide ? "calc(100vh - 220px)" : 440}
              expanded={wide}
              onExpand={() => setWide(!wide)}
            />
          </div>
        )}
      </div>
    </article>
  );
}
