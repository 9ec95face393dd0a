import type { CardProps } from "../card-place.ts";
import { joined } from "../parts/card-texts.ts";
import { Actions, Frame } from "../parts/Frame.tsx";
import styles from "./Order.module.css";
import { Leads, ResultHead } from "./parts.tsx";

/** What was ordered, and for how much. */
export function OrderCard({ card: { title, order, total, status, when, url, items } }: CardProps<"order">) {
  return (
    <Frame label={title}>
      <ResultHead
        icon="receipt"
        title={title}
        note={joined(status, order && `订单 ${order}`, when) || "订单"}
      />
      <ul className={styles.items}>
        {items.map(({ name, qty = 1, price }, index) => (
          <li key={index}>
            <span>
              {name}
              {qty > 1 && <small>{`\u00a0× ${qty}`}</small>}
            </span>
            {price && <b>{price}</b>}
          </li>
        ))}
      </ul>
      {total && (
        <p className={styles.total}>
          合计 <b>{total}</b>
        </p>
      )}
      {url && (
        <Actions>
          <Leads url={url}>查看订单</Leads>
        </Actions>
      )}
    </Frame>
  );
}
