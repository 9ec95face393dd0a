import type { EventCard as Event } from "../../../app/model/results.ts";
import type { CardProps } from "../card-place.ts";
import { joined } from "../parts/card-texts.ts";
import { Actions, Frame, Note } from "../parts/Frame.tsx";
import styles from "./Booked.module.css";
import { Leads, ResultHead } from "./parts.tsx";

const eventStatus: Record<Event["status"], string> = {
  created: "已加到日历",
  updated: "已改好",
  cancelled: "已取消",
  existing: "日历里的安排",
};

/** An entry of the person's calendar. */
export function EventCard({ card }: CardProps<"event">) {
  const { status, title, when, location, calendar, guests, url, note } = card;
  const gone = status === "cancelled";
  return (
    <Frame label={title}>
      <ResultHead icon="calendar" title={title} note={joined(eventStatus[status], calendar)} gone={gone} />
      <div className={styles.facts}>
        <b data-gone={gone || undefined}>{when}</b>
        {location && <span>{location}</span>}
        {guests.length > 0 && <small>邀请：{guests.join("、")}</small>}
      </div>
      {note && <Note tone="quiet">{note}</Note>}
      {url && (
        <Actions>
          <Leads url={url}>在日历里查看</Leads>
        </Actions>
      )}
    </Frame>
  );
}
