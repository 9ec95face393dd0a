import { useState } from "react";
import type { PortfolioCard as Portfolio } from "../../../app/model/results.ts";
import type { CardProps } from "../card-place.ts";
import { joined } from "../parts/card-texts.ts";
import { Frame, Note } from "../parts/Frame.tsx";
import styles from "./Money.module.css";
import { arrow, Chips, More, ResultHead } from "./parts.tsx";

const prompts = ["总结一下我的持仓表现", "哪些期权快到期了"];

const few = 6;

const changed = (change: string): string => arrow(change) + change;

/** What the person holds at a broker. */
export function PortfolioCard({ card, place: { live, send } }: CardProps<"portfolio">) {
  const { title, broker, asOf, value, today, total, holdings, options, note } = card;
  const [expanded, setExpanded] = useState(false);
  return (
    <Frame label={title}>
      <ResultHead
        icon="chart"
        title={title}
        note={joined(broker && `价格来自 ${broker}`, asOf && `截至 ${asOf}`) || "持仓"}
      />
      {(value || today || total) && (
        <p className={styles.sum}>
          {value && <b>{value}</b>}
          <span className={styles.changes}>
            {today && <span>今日 {changed(today)}</span>}
            {total && <span>累计 {changed(total)}</span>}
          </span>
        </p>
      )}
      {holdings.length > 0 && (
        <ul className={styles.rows}>
          {(expanded ? holdings : holdings.slice(0, few)).map((holding, index) => (
            <HoldingRow key={index} holding={holding} />
          ))}
        </ul>
      )}
      {holdings.length > few && (
        <More expanded={expanded} onToggle={() => setExpanded(!expanded)}>
          还有 {holdings.length - few} 项
        </More>
      )}
      {options.length > 0 && (
        <section className={styles.ruled} aria-label="期权">
          <small>期权</small>
          <ul className={styles.rows}>
            {options.map(({ symbol, right, strike, expires, contracts, sold, value }, index) => (
              <li key={index}>
                <span>
                  {symbol} {strike} {right === "put" ? "看跌期权" : "看涨期权"}
                  <small>
                    {joined(expires, `${contracts} 张合约`)}
                    {sold && "（卖出）"}
                  </small>
                </span>
                {value && <b>{value}</b>}
              </li>
            ))}
          </ul>
        </section>
      )}
      {note && <Note>{note}</Note>}
      <Chips prompts={prompts} live={live} send={send} />
    </Frame>
  );
}

const HoldingRow = ({ holding }: { holding: Portfolio["holdings"][number] }) => {
  const { symbol, name, quantity, value, today, total, cost } = holding;
  return (
    <li>
      <span>
        <strong>{symbol || name}</strong>
        {symbol && name && <em> {name}</em>}
        <small>{joined(quantity, cost && `成本 ${cost}`, total && `总回报 ${changed(total)}`)}</small>
      </span>
      <b>
        {value}
        {today && <small>{changed(today)}</small>}
      </b>
    </li>
  );
};
