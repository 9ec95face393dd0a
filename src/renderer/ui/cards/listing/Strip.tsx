import { type ReactNode, useMemo, useRef, useState } from "react";
import type { Entry, Listing, ListingItem } from "../../../app/model/listings.ts";
import { Button, IconButton } from "../../kit/Button.tsx";
import { Icon } from "../../kit/Icon.tsx";
import { PriceMap } from "../map/PriceMap.tsx";
import { pinsOf } from "../map/projection.ts";
import { Cover } from "../parts/Cover.tsx";
import { joined } from "../parts/card-texts.ts";
import { useAnswers } from "./answering.ts";
import { center } from "./center.ts";
import type { ListingProps } from "./Listing.tsx";
import { countOf, lineOf, said } from "./listing-texts.ts";
import { Deal, More, Row, Thumb } from "./Parts.tsx";
import styles from "./Strip.module.css";

const shapes: Partial<Record<Listing["kind"], { width: number; height: number; called: string }>> = {
  hotels: { width: 136, height: 96, called: "酒店" },
  cars: { width: 136, height: 84, called: "租车" },
  products: { width: 160, height: 160, called: "商品" },
};

/** Hotels, cars to hire or things to buy, side by side; hotels on a map too. */
export function Strip({ listing, place }: ListingProps) {
  const { kind, title, subtitle, source, items, more } = listing;
  const hotels = kind === "hotels";
  const answers = useAnswers(listing, place);
  const pins = useMemo(() => (hotels ? pinsOf(items) : []), [hotels, items]);
  const [mapped, setMapped] = useState(false);
  const count = countOf(listing);
  const about = joined(title, subtitle);
  const several = hotels && items.length > 1;
  const refreshed = hotels ? "酒店" : kind === "cars" && "租车";
  const refresh = refreshed && `刷新这些${refreshed}价格`;
  return (
    <section className={styles.strip} aria-label={title || "找到的"}>
      {(about || several || pins.length > 0) && (
        <header className={styles.head}>
          <span>{about}</span>
          {several && (
            <button type="button" onClick={() => place.openEntry("all")}>
              查看全部 {count} 个 <Icon name="chevron" size={12} />
            </button>
          )}
          {pins.length > 0 && (
            <IconButton
              name={mapped ? "apps" : "pin"}
              label={mapped ? "显示列表" : "显示地图"}
              onClick={() => setMapped(!mapped)}
            />
          )}
        </header>
      )}
      {mapped && pins.length > 0 ? (
        <HotelMap listing={listing} pins={pins} onOpen={place.openEntry} />
      ) : (
        <Row label={shapes[kind]!.called}>
          {items.map((item, index) => (
            <Tile
              key={index}
              item={item}
              kind={kind}
              onOpen={hotels ? () => place.openEntry(item) : undefined}
            />
          ))}
        </Row>
      )}
      {(more || refresh || source) && (
        <footer className={styles.foot}>
          {refresh && (
            <Button
              size={28}
              disabled={answers.isOff(refresh)}
              early={answers.early}
              onClick={() => answers.ask(refresh)}
            >
              {answers.isGiven(refresh) ? "已发给 Bot" : "刷新价格"}
            </Button>
          )}
          {more && <More more={more} answers={answers} />}
          {source && <small>{source}</small>}
        </footer>
      )}
    </section>
  );
}

interface TileProps {
  item: ListingItem;
  kind: Listing["kind"];
  onOpen?(): void;
}

function Tile({ item, kind, onOpen }: TileProps) {
  const { width, height } = shapes[kind]!;
  const name = said(item.name);
  return (
    <article className={styles.tile} style={{ width }} aria-label={name}>
      <Cover label={`打开「${name}」`} url={item.url} onClick={onOpen} />
      <Thumb src={item.image} className={styles.picture} frame={{ height }} />
      {said(item.deal) ? (
        <Deal item={item} />
      ) : (
        said(item.badge) && <span className={styles.badge}>{said(item.badge)}</span>
      )}
      <b>{name}</b>
      {kind === "products" ? <Price item={item} /> : <small>{lineOf(kind, item)}</small>}
      <Foot>{kind === "products" ? said(item.source) : kind === "cars" && <b>{said(item.company)}</b>}</Foot>
    </article>
  );
}

const Foot = ({ children }: { children: ReactNode }) =>
  children && <small className={styles.from}>{children}</small>;

function Price({ item }: { item: ListingItem }) {
  const [price, before, note] = [item.price, item.oldPrice, item.note].map(said);
  return (
    <small>
      {price}
      {before && (
        <>
          {" "}
          <s>{before}</s>
        </>
      )}
      {note && `${price || before ? " · " : ""}${note}`}
    </small>
  );
}

interface HotelMapProps {
  listing: Listing;
  pins: ReturnType<typeof pinsOf>;
  onOpen(entry: Entry): void;
}

function HotelMap({ listing, pins, onOpen }: HotelMapProps) {
  const [picked, setPicked] = useState<number>();
  const row = useRef<HTMLDivElement>(null);
  return (
    <PriceMap
      pins={pins}
      selected={picked}
      onSelect={(id) => {
        setPicked(id);
        // A card under the pointer stays where it is: moved away, it would put the next one there, and so on.
        center(row.current, id);
      }}
      height={330}
      covered={86}
      count={`${countOf(listing)} 家酒店`}
      onExpand={() => onOpen("all")}
    >
      <div className={styles.over} ref={row}>
        {listing.items.map((item, index) => (
          <button
            type="button"
            key={index}
            data-picked={index === picked || undefined}
            onPointerEnter={() => setPicked(index)}
            onClick={() => onOpen(item)}
          >
            <Thumb src={item.image} frame={{ width: 64, height: 64 }} />
            <span>
              <b>{said(item.name)}</b>
              <small>{lineOf("hotels", item)}</small>
            </span>
          </button>
        ))}
      </div>
    </PriceMap>
  );
}
