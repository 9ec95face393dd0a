import type { ListingItem } from "../../../app/model/listings.ts";
import { IconButton } from "../../kit/Button.tsx";
import { open } from "../../kit/outside.ts";
import { Cover } from "../parts/Cover.tsx";
import { joined } from "../parts/card-texts.ts";
import { useAnswers } from "./answering.ts";
import type { ListingProps } from "./Listing.tsx";
import { mapsOf, routeOf, said, told } from "./listing-texts.ts";
import { ListingFrame, Slots, type SlotsProps, Thumb } from "./Parts.tsx";
import styles from "./Rows.module.css";

/** Restaurants, shops and other places, with the times at which there is a table. */
export function Places({ listing, place }: ListingProps) {
  const { title, subtitle, source, items } = listing;
  const answers = useAnswers(listing, place);
  const about = joined(title, subtitle);
  return (
    <ListingFrame label={title || "地点"}>
      {about && <small className={styles.about}>{about}</small>}
      <ul className={styles.rows}>
        {items.map((item, index) => (
          <Place
            key={index}
            item={item}
            answers={answers}
            textOf={(slot) => `帮我订「${told(item.name)}」${subtitle && `${subtitle} `}${slot} 的位子`}
          />
        ))}
      </ul>
      {source && (
        <footer className={styles.foot}>
          <small>{source}</small>
        </footer>
      )}
    </ListingFrame>
  );
}

interface PlaceProps extends Pick<SlotsProps, "answers" | "textOf"> {
  item: ListingItem;
}

function Place({ item, answers, textOf }: PlaceProps) {
  const { image, rating, hours, wait, category, address, slots, website } = item;
  const [name, note] = [said(item.name), said(item.note)];
  const rated = typeof rating === "number";
  const page = item.url ?? mapsOf(item);
  const more = joined(
    said(hours),
    typeof wait === "number" && wait > 0 && `候位 ${wait} 分钟`,
    said(category),
  );
  const cost = joined(said(item.price) || said(item.priceLevel), said(address));
  return (
    <li className={styles.row} data-top={slots ? "" : undefined}>
      <Cover label={`打开「${name}」`} url={page} />
      <span className={styles.picture}>
        <Thumb
          src={image}
          frame={{ width: 52, height: 52, borderRadius: 9 }}
          className={rated ? styles.rated : undefined}
        />
        {rated && <small>★ {rating}</small>}
      </span>
      <span className={styles.words}>
        <b>{name}</b>
        <small>
          {typeof item.open === "boolean" && (
            <span data-open={item.open}>{item.open ? "营业中" : "已关门"}</span>
          )}
          {typeof item.open === "boolean" && more && " · "}
          {more}
        </small>
        {cost && <small>{cost}</small>}
        {note && <span className={styles.note}>{note}</span>}
        {slots && <Slots slots={slots} answers={answers} textOf={textOf} />}
      </span>
      <span className={styles.links}>
        {website && (
          <IconButton name="globe" label="网站" size={26} iconSize={14} onClick={() => open(website)} />
        )}
        <IconButton name="share" label="路线" size={26} iconSize={14} onClick={() => open(routeOf(item))} />
        <IconButton name="image" label="在地图上看" size={26} iconSize={14} onClick={() => open(page)} />
      </span>
    </li>
  );
}
