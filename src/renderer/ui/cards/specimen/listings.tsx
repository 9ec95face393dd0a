/*
 * Puts the shared pieces of listing cards into one frame with fixed sample data, so that they can
 * be looked at without a real search.
 */
import { heldText, lineOf } from "../listing/listing-texts.ts";
import { AskAbout, Deal, ListingFrame, Row, Stars, Thumb } from "../listing/Parts.tsx";

const hotel = { name: "中野河畔酒店", price: "¥520", rating: 8.6, rooms: 3 };
/**
 * One frame for three thumbnails: with only a label, with nothing, and with a picture address.
 */
const box = { width: 136, height: 96, borderRadius: 9 };

/** What the views of listings share. */
export const ListingParts = () => (
  <ListingFrame label="酒店">
    <Row label="图片">
      <Thumb frame={box} label={hotel.name} />
      <span style={{ position: "relative" }}>
        <Thumb frame={box} />
        <Deal item={{ deal: "限时直降", dealNote: "比昨天便宜 ¥80", dealTerms: "今晚截止" }} />
      </span>
      <Thumb frame={box} src="https://example.com/nothing.jpg" label="坏" />
    </Row>
    <b>{hotel.name}</b>
    <span>{lineOf("hotels", hotel)}</span>
    <Stars value={4.5} />
    <span>{heldText(20 * 60_000)}</span>
    <AskAbout item={hotel} placeholder="问问这家酒店" live send={() => {}} />
  </ListingFrame>
);
