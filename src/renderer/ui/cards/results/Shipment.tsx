import type { ShipmentCard as Shipment } from "../../../app/model/results.ts";
import type { CardProps } from "../card-place.ts";
import { joined } from "../parts/card-texts.ts";
import { Actions, Frame, Note } from "../parts/Frame.tsx";
import { dayOf } from "./days.ts";
import { Leads, ResultHead } from "./parts.tsx";
import styles from "./Shipment.module.css";

const stageText: Record<Shipment["stage"], string> = {
  placed: "已下单",
  in_transit: "运输中",
  arriving_today: "今天送达",
  delivered: "已送达",
  delayed: "延误",
  cancelled: "已取消",
};

const stageOrder = ["placed", "in_transit", "arriving_today", "delivered"] as const;

/** Where a parcel is. */
export function ShipmentCard({ card }: CardProps<"shipment">) {
  const { stage, title, order, status, eta, carrier, tracking, url, items, events } = card;
  const late = stage === "delayed";
  const gone = stage === "cancelled";
  const reached = late ? 1 : stageOrder.indexOf(stage as (typeof stageOrder)[number]);
  const expected = eta && stage !== "delivered" && !gone ? `预计${dayOf(eta)}送达` : "";
  const about = joined(expected, items.join("、"));
  return (
    <Frame label={title}>
      <ResultHead
        icon="box"
        title={status || stageText[stage]}
        note={joined(title, order && `订单 ${order}`)}
      />
      {!gone && (
        <ol className={styles.steps} data-late={late || undefined}>
          {stageOrder.map((step, index) => (
            <li
              key={step}
              data-done={index <= reached || undefined}
              aria-current={index === reached ? "step" : undefined}
            >
              {stageText[step]}
            </li>
          ))}
        </ol>
      )}
      {about && <Note>{about}</Note>}
      {events.length > 0 && (
        <dl className={styles.events}>
          {events.map(({ time, text }, index) => (
            <div key={index}>
              <dt>{time}</dt>
              <dd>{text}</dd>
            </div>
          ))}
        </dl>
      )}
      {(url || tracking) && (
        <Actions className={styles.foot}>
          <Leads url={url}>查看物流</Leads>
          {tracking && <span>{[carrier, tracking].filter(Boolean).join(" ")}</span>}
        </Actions>
      )}
    </Frame>
  );
}
