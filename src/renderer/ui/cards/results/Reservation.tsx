import { Copy } from "../../kit/Copy.tsx";
import type { IconName } from "../../kit/Icon.tsx";
import type { CardProps } from "../card-place.ts";
import { joined } from "../parts/card-texts.ts";
import { Actions, Frame, Note } from "../parts/Frame.tsx";
import styles from "./Booked.module.css";
import { Leads, ResultHead } from "./parts.tsx";

const categories = new Map<string, [icon: IconName, label: string]>([
  ["restaurant", ["calendar", "订座"]],
  ["hotel", ["calendar", "酒店预订"]],
  ["flight", ["send", "机票"]],
  ["train", ["calendar", "车票"]],
  ["ticket", ["receipt", "门票"]],
  ["other", ["calendar", "预订"]],
]);

/** A table, a room, a seat that is booked. */
export function ReservationCard({ card }: CardProps<"reservation">) {
  const { category, title, when, place, address, party, confirmation, status, url, note } = card;
  const [icon, label] = categories.get(category) ?? ["clock", "预订"];
  const where = joined(place, address);
  return (
    <Frame label={title}>
      <ResultHead icon={icon} title={title} note={joined(label, status || "已确认")} />
      <div className={styles.facts}>
        <b>{joined(when, party)}</b>
        {where && <span>{where}</span>}
        {confirmation && (
          <span>
            确认号 <b className={styles.number}>{confirmation}</b>
          </span>
        )}
      </div>
      {note && <Note tone="quiet">{note}</Note>}
      {(confirmation || url) && (
        <Actions>
          {confirmation && <Copy text={confirmation}>拷贝确认号</Copy>}
          <Leads url={url}>查看预订</Leads>
        </Actions>
      )}
    </Frame>
  );
}
