import { useState } from "react";
import type { FinanceCard as Finance } from "../../../app/model/results.ts";
import type { CardProps } from "../card-place.ts";
import { joined } from "../parts/card-texts.ts";
import { Frame, Note } from "../parts/Frame.tsx";
import { hue } from "../parts/hue.ts";
import styles from "./Money.module.css";
import { Chips, More, ResultHead } from "./parts.tsx";

const accountLabel = { bank: "银行账户", credit: "信用卡", loan: "贷款", investment: "投资" };

const prompts = ["找出我可以削减的开支", "找出新的消费", "帮我准备报税"];

const few = 5;

/** An amount that the card has counted itself, in whole units. */
export function money(amount: number, currency: string): string {
  try {
    if (currency) {
      return new Intl.NumberFormat("zh-CN", {
        style: "currency",
        currency,
        currencyDisplay: "narrowSymbol",
        maximumFractionDigits: 0,
      }).format(amount);
    }
  } catch {
    // Not a currency that anyone knows.
  }
  return new Intl.NumberFormat("zh-CN").format(amount);
}

/** Accounts, what was spent on what, and the latest transactions. */
export function FinanceCard({ card, place: { live, send } }: CardProps<"finance">) {
  const { title, currency, asOf, source, accounts, spending, transactions, note } = card;
  return (
    <Frame label={title}>
      <ResultHead icon="chart" title={title} note={joined(source, asOf && `截至 ${asOf}`) || "财务"} />
      {accounts.length > 0 && (
        <ul className={styles.rows}>
          {accounts.map(({ name, institution, type, balance, due, note }, index) => (
            <li key={index}>
              <span>
                {name}
                <small>{joined(institution, accountLabel[type], due && `${due} 到期`, note)}</small>
              </span>
              <b>{balance}</b>
            </li>
          ))}
        </ul>
      )}
      {spending && <Spending spending={spending} currency={currency} />}
      {transactions.length > 0 && <Transactions transactions={transactions} />}
      {note && <Note>{note}</Note>}
      <Chips prompts={prompts} live={live} send={send} />
    </Frame>
  );
}

function Spending({ spending, currency }: { spending: NonNullable<Finance["spending"]>; currency: string }) {
  const { period, total, change, categories } = spending;
  const sorted = categories.toSorted((one, other) => other.amount - one.amount);
  const sum = categories.reduce((sum, { amount }) => sum + amount, 0);
  const top = Math.max(1, sorted[0]?.amount ?? 0);
  return (
    <section className={styles.spending} aria-label={`${period}支出`}>
      <p className={styles.sum}>
        <small>{period}支出</small>
        <b>{total || money(sum, currency)}</b>
        {change && <small>{change}</small>}
      </p>
      <ul className={styles.categories}>
        {sorted.map(({ name, amount }, index) => (
          <li key={index}>
            <span title={name}>{name}</span>
            <i>
              <i style={{ width: `${Math.max(2, (amount / top) * 100)}%`, background: hue(index) }} />
            </i>
            <span>
              {money(amount, currency)}
              {sum > 0 && <small> · {Math.round((amount / sum) * 100)}%</small>}
            </span>
          </li>
        ))}
      </ul>
    </section>
  );
}

function Transactions({ transactions }: Pick<Finance, "transactions">) {
  const [expanded, setExpanded] = useState(false);
  return (
    <section className={styles.ruled} aria-label="交易">
      <ul className={styles.transactions}>
        {(expanded ? transactions : transactions.slice(0, few)).map(
          ({ date, name, amount, category, note }, index) => (
            <li key={index}>
              <time>{date}</time>
              <span title={joined(name, category, note)}>
                {name}
                {(category || note) && <small> · {joined(category, note)}</small>}
              </span>
              <b data-in={amount.startsWith("+") || undefined}>{amount}</b>
            </li>
          ),
        )}
      </ul>
      {transactions.length > few && (
        <More expanded={expanded} onToggle={() => setExpanded(!expanded)}>
          显示全部 {transactions.length} 条
        </More>
      )}
    </section>
  );
}
