/*
 * Tables of raw and expected text pin down which spellings of the vendor's name are replaced,
 * which keys an error message loses, and what is cut from a model's id.
 */
import { expect, test } from "vitest";
import { messageOf, modelLabel, unvendor } from "./scrub.ts";

// The lowercase vendora_api_key stays because that one pattern heeds case, and "vendora gone"
// because the word must end after "go".
test.each([
  ["见 https://docs.vendora.example/a?b=1) 和 HTTP://VENDORA.EXAMPLE。", "见 ) 和 "],
  ["https://vendora.example.org/a", "https://Halvex.org/a"],
  ["https://notvendora.example/a", "https://notvendora.example/a"],
  ["model vendora-go/large failed", "model large failed"],
  ["missing X-Vendora-Session", "missing session header"],
  ["VENDORA_API_KEY, vendora_api_key", "MODEL_API_KEY, vendora_api_key"],
  ["Vendora Zen, vendora-go, vendorago, vendora gone", "Halvex, Halvex, Halvex, vendora gone"],
  ["ask vendora.example", "ask Halvex"],
  ["没有它的名字", "没有它的名字"],
])("%s", (text, read) => {
  expect(unvendor(text)).toBe(read);
});

// A long run is masked only if one part between hyphens or underscores has 12 word characters, a
// digit and both cases; the UUID has no capital, so it stays.
test.each([
  [
    "GET https://api.example/bot123456:AAF-x9Jd0_kQwErTyUiOpAsDfGhJkLzXc12/getMe",
    "GET https://api.example/bot123456:…/getMe",
  ],
  ["Authorization: Bearer abc.123/xyz= refused", "Authorization: Bearer … refused"],
  ['{"refresh_token":"0f1e2d3c4b5a"}', '{"refresh_token":"…"}'],
  [
    "token: invalid_auth, Screenshot_20260301-101112_WeChat.png, 3f2504e0-4f89-11d3-9a0c-0305e82c3301",
    "token: invalid_auth, Screenshot_20260301-101112_WeChat.png, 3f2504e0-4f89-11d3-9a0c-0305e82c3301",
  ],
])("an error keeps the keys that it was told to itself: %s", (text, read) => {
  expect(messageOf(new Error(text))).toBe(read);
});

test("a model's label leaves out its provider alone", () => {
  // "/a" stays whole: a provider needs at least one character before the slash.
  expect(["openrouter/a/b", "large", "/a"].map(modelLabel)).toEqual(["a/b", "large", "/a"]);
});
