import { Button } from "../../kit/Button.tsx";
import { classes } from "../../kit/classes.ts";
import { Cover } from "../parts/Cover.tsx";
import { joined } from "../parts/card-texts.ts";
import { useAnswers } from "./answering.ts";
import type { ListingProps } from "./Listing.tsx";
import { said, told } from "./listing-texts.ts";
import { ListingFrame, More, Slots, Thumb } from "./Parts.tsx";
import styles from "./Rows.module.css";

/** Concerts, films and other outings, with their tickets. */
export function Events({ listing, place }: ListingProps) {
  const { title, subtitle, source, more, items } = listing;
  const answers = useAnswers(listing, place);
  const about = joined(title, subtitle);
  return (
    <ListingFrame label={title || "活动"}>
      {about && <small className={styles.about}>{about}</small>}
      <ul className={styles.rows}>
        {items.map((item, index) => {
          const { image, slots, url } = item;
          const [name, category, date, venue, lineup, seller] = [
            item.name,
            item.category,
            item.date,
            item.venue,
            item.lineup,
            item.seller,
          ].map(said) as [string, string, string, string, string, string];
          const when = [date, said(item.time)].filter(Boolean).join(" ");
          const what = item.pass === true ? "通行证" : "门票";
          const asked = `帮我买「${told(name)}」${when && ` ${told(when)}`}的${what}`;
          const terms = joined(said(item.price), seller && `来自${seller}`, said(item.note));
          return (
            <li key={index} className={classes(styles.row, styles.event)} data-top="">
              <Cover label={`打开「${name}」`} url={url} />
              <Thumb src={image} frame={{ width: 48, height: 64, borderRadius: 9 }} />
              <span className={styles.words}>
                {category && <small>{category}</small>}
                <b>{name}</b>
                <span>{joined(when, venue, said(item.distance))}</span>
                {lineup && <small>演出阵容：{lineup}</small>}
                {terms && <small>{terms}</small>}
                {slots && (
                  <Slots
                    slots={slots}
                    answers={answers}
                    textOf={(slot) =>
                      `帮我买「${told(name)}」${venue && `在${told(venue)}`}${date && ` ${told(date)}`} ${slot} 的票`
                    }
                  />
                )}
              </span>
              {!slots && (
                <Button
                  tone="main"
                  size={28}
                  disabled={answers.isOff(asked)}
                  early={answers.early}
                  onClick={() => answers.answer(asked)}
                >
                  {answers.isGiven(asked) ? "已发给 Bot" : `获取${what}`}
                </Button>
              )}
            </li>
          );
        })}
      </ul>
      {(more || source) && (
        <footer className={styles.foot}>
          {more && <More more={more} answers={answers} />}
          {source && <small>{source}</small>}
        </footer>
      )}
    </ListingFrame>
  );
}
