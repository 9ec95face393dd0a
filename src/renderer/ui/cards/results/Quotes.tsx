import { type CSSProperties, useState } from "react";
import type { QuotesCard as Quotes, StockQuote } from "../../../app/model/results.ts";
import { WebPicture } from "../../message/WebPicture.tsx";
import type { CardProps } from "../card-place.ts";
import { logoAddress } from "../cloud.ts";
import { joined } from "../parts/card-texts.ts";
import { Frame, Note } from "../parts/Frame.tsx";
import { hue } from "../parts/hue.ts";
import { More, ResultHead } from "./parts.tsx";
import styles from "./Quotes.module.css";
import { markOf, signed, trend } from "./quotes.ts";

const few = 10;

/** Indices and stocks of a market, in the colours that it gives to gains and losses. */
export function QuotesCard({ card }: CardProps<"quotes">) {
  const { title, market, asOf, source, indices, groups, up, note } = card;
  const [expanded, setExpanded] = useState(false);
  return (
    <Frame label={title}>
      <ResultHead icon="chart" title={title} note={joined(market, asOf, source)} />
      {indices.length > 0 && (
        <ul
          className={styles.indices}
          style={{ gridTemplateColumns: `repeat(${Math.min(3, indices.length)}, minmax(0, 1fr))` }}
        >
          {indices.map(({ name, symbol, price, change }, index) => (
            <li key={index} data-trend={trend(change, up)}>
              <small title={name || symbol}>{name || symbol}</small>
              <b>{price}</b>
              <span>{signed(change)}</span>
            </li>
          ))}
        </ul>
      )}
      {groups.map((group, index) => (
        <Group
          key={index}
          group={group}
          card={card}
          expanded={expanded}
          onToggle={() => setExpanded(!expanded)}
        />
      ))}
      {note && <Note>{note}</Note>}
    </Frame>
  );
}

interface GroupProps {
  group: Quotes["groups"][number];
  card: Quotes;
  expanded: boolean;
  onToggle(): void;
}

function Group({ group: { title, items }, card, expanded, onToggle }: GroupProps) {
  const { market, currency, capUnit, up } = card;
  const caps = items.some(({ cap }) => cap !== "");
  const opens = items.some(({ open }) => open !== "");
  return (
    <section className={styles.group} aria-label={title || "行情"}>
      {title && <b>{title}</b>}
      <table>
        <thead>
          <tr>
            <th>名称</th>
            {caps && <th className={styles.narrow}>{capUnit ? `市值(${capUnit})` : "市值"}</th>}
            {opens && <th className={styles.narrow}>开盘</th>}
            <th className={styles.price}>{currency ? `价格(${currency})` : "价格"}</th>
            <th className={styles.change}>涨跌幅</th>
          </tr>
        </thead>
        <tbody>
          {(expanded ? items : items.slice(0, few)).map((quote, index) => (
            <tr key={index}>
              <td>
                <QuoteMark quote={quote} market={market} />
                <span>
                  {quote.name || quote.symbol}
                  {quote.name && quote.symbol && <small>{quote.symbol}</small>}
                </span>
              </td>
              {caps && <td title={quote.cap}>{quote.cap}</td>}
              {opens && <td title={quote.open}>{quote.open}</td>}
              <td title={quote.price}>{quote.price}</td>
              <td>
                <span className={styles.pill} data-trend={trend(quote.change, up)}>
                  {signed(quote.change)}
                </span>
              </td>
            </tr>
          ))}
        </tbody>
      </table>
      {items.length > few && (
        <More expanded={expanded} onToggle={onToggle}>
          还有 {items.length - few} 只
        </More>
      )}
    </section>
  );
}

function QuoteMark({ quote: { name, symbol, logo }, market }: { quote: StockQuote; market: string }) {
  const { letter, colour } = markOf(name || symbol);
  return (
    <span className={styles.logo} style={{ "--hue": hue(colour) } as CSSProperties} aria-hidden="true">
      <WebPicture src={logo}>
        <WebPicture src={symbol && logoAddress(symbol, market)}>{letter}</WebPicture>
      </WebPicture>
    </span>
  );
}
