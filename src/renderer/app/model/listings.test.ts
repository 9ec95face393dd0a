/*
 * Checks how loosely typed input turns into offers, pictures and weather. The listing cases go
 * through `listingOf`, which picks the kind, cleans each member and drops offers without the
 * members their kind needs. Expected values therefore show what is left after filtering, cutting
 * and conversion. `viaEdge`, `weatherFromResult` and `stillIn` are called directly, and no test
 * depends on another.
 */
import { expect, test } from "vitest";
import { listingOf, logoService, stillIn, viaEdge, weatherFromResult } from "./listings.ts";

const item = (members: Record<string, unknown>) =>
  listingOf({ kind: "places", items: [{ name: "x", ...members }] })!.items[0];
const flight = { airline: "A", depart: "08:00", arrive: "10:00" };

test.each([
  [{ kind: "hotel", items: [{ name: "x" }] }],
  [{ kind: "hotels", items: ["x"] }],
  [{ kind: "places", items: [{ name: 0 }] }],
  [{ kind: "flights", items: [{ ...flight, arrive: "" }] }],
  [null],
])("no listing of %j", (input) => {
  expect(listingOf(input)).toBeUndefined();
});

// Lists are filtered before they are cut: "x" takes none of the nine picture places, and "" none
// of the eight slots, so "9" and "a" to "g" remain. A lone `outbound` of 1 is wrapped as a list;
// -1, 1.5 and "x" are no positions, but 0 is one.
test.each([
  [
    { price: 1200, open: false, note: " 好 " },
    { price: 1200, open: false, note: "好" },
  ],
  [{ nested: { a: 1 }, blank: " ", none: null, far: Number.POSITIVE_INFINITY }, {}],
  [{ note: "长".repeat(300) }, { note: "长".repeat(160) }],
  [
    { url: "ftp://x", website: "http://x.example", image: "http://x.example" },
    { website: "http://x.example" },
  ],
  [{ slots: ["", 9, ..."abcdefghij"] }, { slots: ["9", ..."abcdefg"] }],
  [{ images: ["x", ...Array(12).fill("https://x.example")] }, { images: Array(9).fill("https://x.example") }],
  [{ outbound: 1 }, { outbound: ["1"] }],
  [{ outbound: [0, "2", -1, 1.5, "x", "", null] }, { outbound: ["0", "2"] }],
  [{ slots: "x", images: {}, outbound: [] }, {}],
  [
    { lat: -90, lon: 180 },
    { lat: -90, lon: 180 },
  ],
  [{ lat: 90.1, lon: 1e20 }, {}],
])("an item with %j", (members, kept) => {
  expect(item(members)).toStrictEqual({ name: "x", ...kept });
});

// The ending goes only where a night is named: "¥500/晚起" loses "/晚起" whole, while "¥500起" keeps
// its "起".
test.each([
  [1200, 1200],
  ["¥680 / night", "¥680"],
  ["¥500/晚起", "¥500"],
  ["¥500 每晚", "¥500"],
  ["¥500起", "¥500起"],
])("a hotel's price of %j is %j", (price, expected) => {
  // Fifteen offers shrink to twelve, and `returns` is read for flights alone, so the strict
  // comparison finds no such key.
  const items = Array(15).fill({ name: "x", price });
  expect(listingOf({ kind: "hotels", items, returns: [flight] })).toStrictEqual({
    kind: "hotels",
    title: "",
    subtitle: "",
    source: "",
    items: Array(12).fill({ name: "x", price: expected }),
  });
});

test("flights bring their way back, itineraries their terms", () => {
  const flights = { kind: "flights", items: [flight], returnTitle: "回程" };
  // This way back lacks `airline` and `arrive`, so no return flight is left and the title goes
  // with it.
  expect(listingOf({ ...flights, returns: [{ depart: "1" }] })).not.toHaveProperty("returnTitle");
  expect(listingOf({ ...flights, returns: [flight] })).toMatchObject({
    returns: [flight],
    returnTitle: "回程",
  });

  const itinerary = { kind: "itinerary", items: [flight], more: { label: "换一班", prompt: "" } };
  expect(listingOf(itinerary)).toHaveProperty("booking", {});
  expect(listingOf(itinerary)).not.toHaveProperty("more");
  const booking = { fare: 980, validUntil: "soon", url: "x", expired: 1 };
  expect(listingOf({ ...itinerary, booking })).toHaveProperty("booking", { fare: "980", expired: false });
});

test("pictures of some hosts come through the cloud service", () => {
  const logo = `${logoService}/flights/airline_logos/70px/CA.png`;
  expect(viaEdge(logo)).toMatch(new RegExp(`^https://[^/]+/img\\?u=${encodeURIComponent(logo)}$`));
  expect(viaEdge("https://lh3.googleusercontent.com/p/x=w1")).toContain("/img?u=");
  // The first has the logo origin but another path; "no address" makes `URL` throw, and the catch
  // hands it back unchanged.
  for (const address of [`${logoService}/other.png`, "https://x.example/a", "no address", "", undefined]) {
    expect(viaEdge(address)).toBe(address);
  }
});

test("weather is taken over whole, without members of the wrong type", () => {
  const weather = {
    place: "上海",
    region: { any: 1 },
    days: [{ date: "2026-11-28", min: null, max: 9 }],
    now: { temp: 5 },
    hours: { start: "2026-11-28T00:00", temp: [1, null] },
  };
  const read = (change: object) =>
    weatherFromResult(JSON.stringify({ weather: { ...weather, ...change }, shown: false }));
  expect(read({})).toEqual(weather);
  // A wrong member costs only itself, and a `null` day becomes an empty one instead of vanishing.
  expect(
    read({ place: 1, focus: 1.5, now: { temp: "5" }, hours: { temp: 7 }, days: [null, { rise: 6 }] }),
  ).toEqual({
    region: { any: 1 },
    days: [{}, {}],
    now: {},
    hours: {},
  });
  expect(read({ days: [] })).toBeUndefined();
  // `JSON.stringify` leaves out an undefined member, so this result has no `hours` at all.
  expect(read({ hours: undefined })).toBeUndefined();
  expect(weatherFromResult("今天晴")).toBeUndefined();
});

test("an offer is known by what it is, wherever it stands in the list by now", () => {
  const chosen = { ...flight, price: "¥900" };
  const dearer = { ...flight, price: "¥1200", flight: "A1" };
  const later = { ...flight, depart: "09:00" };
  // `dearer` has a `flight` that `chosen` lacks: a member missing on either side doesn't tell
  // offers apart, and the price isn't compared.
  expect(stillIn([later, dearer], chosen)).toBe(dearer);
  expect(stillIn([later], chosen)).toBeUndefined();
  expect(stillIn([dearer, { ...chosen }], chosen)).toEqual(chosen);
  // Both are alike and neither equals `chosen`, so none is picked.
  expect(stillIn([dearer, { ...dearer, price: "¥1300" }], chosen)).toBeUndefined();
});
