import { type ReactNode, useState } from "react";
import { host } from "../../../../shared/site.ts";
import { type Entry, type Listing, type ListingItem, stillIn } from "../../../app/model/listings.ts";
import { Button, IconButton } from "../../kit/Button.tsx";
import { open } from "../../kit/outside.ts";
import { TileMap } from "../map/TileMap.tsx";
import { joined } from "../parts/card-texts.ts";
import { useSettled } from "../settled.ts";
import { AllHotels } from "./AllHotels.tsx";
import styles from "./HotelPage.module.css";
import { mapsOf, routeOf, said } from "./listing-texts.ts";
import { AskAbout, Stars, Thumb } from "./Parts.tsx";

interface HotelPageProps {
  listing: Listing;
  entry: Entry;
  /** No reply is in progress. */
  live: boolean;
  /** What was asked here last doesn't get to the Bot. */
  stuck?: boolean;
  onBack(): void;
  onPick(hotel: ListingItem): void;
  onSend(text: string): unknown;
}

/** A hotel of a listing card, or all of them, in place of the chat's list. */
export function HotelPage({ listing, entry, live, stuck, onBack, onPick, onSend }: HotelPageProps) {
  // For as long as the page is open: the Bot looks up the prices of all.
  const [asked, setAsked] = useState(false);
  const [booked, setBooked] = useState<string>();
  if (stuck && (asked || booked !== undefined)) {
    setAsked(false);
    setBooked(undefined);
  }
  const hotel = entry === "all" ? undefined : stillIn(listing.items, entry);
  const settled = useSettled(hotel);
  if (!hotel) return <AllHotels listing={listing} gone={entry !== "all"} onBack={onBack} onPick={onPick} />;

  const { subtitle } = listing;
  const { stars, rating, reviews, rooms, lat, lon, url } = hotel;
  const [name, price, address] = [hotel.name, hotel.price, hotel.address].map(said) as [
    string,
    string,
    string,
  ];
  const others = listing.items.filter((item) => item !== hotel);
  return (
    <article key={name} className={styles.page} aria-label={name}>
      <IconButton name="back" label="返回" onClick={onBack} />
      <Photos hotel={hotel} />
      <div className={styles.columns}>
        <div className={styles.about}>
          <header>
            {typeof stars === "number" && <small>{stars} 星级酒店</small>}
            <h2>{name}</h2>
            <p>
              {joined(
                price && `${price}/晚`,
                typeof rating === "number" && `★ ${rating}`,
                typeof reviews === "number" && `${reviews} 条评价`,
                typeof rooms === "number" && rooms > 1 && `${rooms} 种房型`,
              )}
            </p>
            {address && <p>{address}</p>}
          </header>
          <AskAbout item={hotel} placeholder="问问这家酒店，比如能不能提前入住" live={live} send={onSend} />
          {typeof lat === "number" && typeof lon === "number" && (
            <Section title="地点">
              <TileMap lat={lat} lon={lon} />
              <div className={styles.buttons}>
                <Button size={28} icon="share" onClick={() => open(routeOf(hotel))}>
                  路线
                </Button>
                <Button size={28} icon="external" onClick={() => open(mapsOf(hotel))}>
                  在地图里打开
                </Button>
              </div>
            </Section>
          )}
          {typeof rating === "number" && (
            <Section title="评价">
              <div className={styles.rating}>
                <b>{rating}</b>
                <span>
                  <Stars value={rating} />
                  {typeof reviews === "number" && <small>{reviews} 个评分</small>}
                </span>
              </div>
            </Section>
          )}
          {others.length > 0 && (
            <Section title="附近的其他酒店">
              <div className={styles.others}>
                {others.slice(0, 4).map((item, place) => (
                  <button type="button" key={place} onClick={() => onPick(item)}>
                    <Thumb src={item.image} frame={{ width: "100%", height: 96, borderRadius: 9 }} />
                    <b>{said(item.name)}</b>
                    <small>
                      {joined(
                        said(item.price) && `${said(item.price)}/晚`,
                        typeof item.rating === "number" && `★ ${item.rating}`,
                      )}
                    </small>
                  </button>
                ))}
              </div>
            </Section>
          )}
        </div>
        <aside className={styles.booking}>
          {price ? (
            <p className={styles.price}>
              {price}
              <small>/晚 起</small>
            </p>
          ) : (
            <p className={styles.price}>价格待查</p>
          )}
          <Button
            icon="refresh"
            disabled={!live || asked}
            onClick={async () => {
              setAsked(true);
              if ((await onSend(`查看 ${name} 的价格`)) === false) setAsked(false);
            }}
          >
            {asked ? "Bot 正在查价格…" : "查看价格"}
          </Button>
          {subtitle && <small className={styles.stay}>{subtitle}</small>}
          <Button
            tone="main"
            disabled={!live}
            early={!settled}
            onClick={() => {
              setBooked(name);
              onSend(`帮我预订 ${name}${subtitle && `（${subtitle}）`}`);
            }}
          >
            {booked === name && !live ? "Bot 正在预订…" : "预订"}
          </Button>
          {url && (
            <Button tone="bare" size={28} title={host(url)} onClick={() => open(url)}>
              在来源网站查看
            </Button>
          )}
        </aside>
      </div>
    </article>
  );
}

const Section = ({ title, children }: { title: string; children: ReactNode }) => (
  <section className={styles.section}>
    <h3>{title}</h3>
    {children}
  </section>
);

function Photos({ hotel: { image, images = [] } }: { hotel: ListingItem }) {
  const photos = [...new Set([image, ...images].filter(Boolean))] as string[];
  return (
    <div className={styles.photos}>
      {[0, 1, 2].map((place) => (
        <span key={place}>
          <Thumb src={photos[place]} frame={{ width: "100%", height: "100%" }} />
          {place === 2 && photos.length > 3 && <small>{photos.length} 张照片</small>}
        </span>
      ))}
    </div>
  );
}
