/*
 * Drives DeepLinks with fakes that write what they are told into one ordered list, so that most
 * tests compare a sequence of effects rather than single calls. The fakes decide by marks in the
 * text itself: `challenge=mine` is a sign-in begun here, `challenge=old` is refused, and a code
 * with `good` in it or `hx1::` at its start has a host.
 */
import { expect, test } from "vitest";
import type { Desktop, Question } from "../desktop/desktop.ts";
import { DeepLinks } from "./links.ts";
import type { MainWindow } from "./main.ts";

/** What the links did, one word each, with a person who accepts or declines. */
function stand(accepts: boolean, joined = false) {
  const did: string[] = [];
  const told: (string | undefined)[] = [];
  // `present` must answer an object: on null, the question would count as declined without being
  // asked.
  const main = {
    focus: () => did.push("focus"),
    reveal: (link: string) => did.push(`reveal ${link}`),
    present: async () => ({}),
  };
  const desktop = {
    ask: async ({ message, detail }: Question) => {
      did.push(message);
      told.push(detail);
      return accepts;
    },
  };
  const links = new DeepLinks(desktop as unknown as Desktop, main as unknown as MainWindow, {
    accept(link) {
      if (link.includes("challenge=old")) throw new Error("refused");
      // A bare code comes back unchanged whether or not it parses as an address, since it has no
      // `code` parameter; a link gives up its parameter.
      return {
        code: URL.canParse(link) ? (new URL(link).searchParams.get("code") ?? link) : link,
        matched: link.includes("challenge=mine"),
      };
    },
    hostOf(code) {
      if (/good|^hx1::/.test(code)) return "gate.example";
      throw new Error("no good");
    },
    pair: (code) => did.push(`pair ${code}`),
    note(reason) {
      // Once a gateway is joined, the note can't be seen and answers false, which makes `tell` go
      // on to a dialog.
      if (!joined) did.push(`note ${reason}`);
      return !joined;
    },
    joined: () => joined,
  });
  const connect = async () => void did.push("connect");
  return { did, told, links, connect };
}

const question = "要连接到 gate.example 吗？";

// Where a link fails, `connect` comes before the note, because the fallback is awaited before the
// reason is told. The sign-in begun here pairs although this person would decline, so no question
// was asked.
test.each([
  ["no link", [], true, ["connect"]],
  ["a page", ["--x", "halvexbot://settings?id=a"], true, ["reveal halvexbot://settings?id=a", "connect"]],
  ["a setup link, accepted", ["HALVEXBOT://setup?code=good"], true, [question, "pair good"]],
  ["a setup link, declined", ["halvexbot://setup?code=good"], false, [question, "connect"]],
  ["a setup link without sense", ["halvexbot://setup?code=x"], true, ["connect", "note no good"]],
  [
    "a stranger's account",
    ["halvexbot://setup?code=hx1::g"],
    true,
    ["connect", expect.stringMatching(/^note 这个登录/)],
  ],
  ["a sign-in begun here", ["halvexbot://in?code=good&challenge=mine"], false, ["pair good"]],
  [
    "a sign-in begun elsewhere",
    ["halvexbot://in?code=good&challenge=old"],
    true,
    ["connect", "note refused"],
  ],
])("a start with %s", async (_, args, accepts, expected) => {
  const { did, links, connect } = stand(accepts);
  await links.begin(args, connect);
  expect(did).toEqual(expected);
});

// A code with only a grant is refused when a link brings it, but may be given in a window, where
// it leads to the question. Declining leaves nothing further to do.
test.each([
  ["good", true, [question, "pair good"]],
  ["hx1::grant", false, [question]],
  ["no sense", true, ["note no good"]],
])("the code %s, given in a window, joins only after the same question", async (code, accepts, expected) => {
  const { did, links } = stand(accepts);
  await links.joinByCode(code);
  expect(did).toEqual(expected);
});

// A code can bring a gateway, a grant or both, and the detail names just those deeds: the second
// row has both, the third only the account.
test.each([
  ["good", "会改连到那里，那里的"],
  ["hx1:good:grant", "会改连到那里，登录发出这个连接码的账号，那里的"],
  ["hx1::grant", "会登录发出这个连接码的账号，那里的"],
])("the question says what comes of the code %s", async (code, deeds) => {
  const { links, told } = stand(false);
  await links.joinByCode(code);
  expect(told).toEqual([expect.stringContaining(deeds)]);
});

test("a sign-in that the browser hands over once more is the same one", async () => {
  const { did, links } = stand(false, true);
  const link = "halvexbot://in?code=good&challenge=mine";
  await links.deliver(link);
  // The text equals the link remembered from the first delivery, so it pairs again with the
  // remembered code, before `accept` is reached.
  await links.deliver(link);
  expect(did).toEqual(["pair good", "pair good"]);
});

test("whoever has joined a gateway hears in a dialog why another one was not", async () => {
  const { did, links } = stand(true, true);
  await links.joinByCode("no sense");
  await links.tell("连接码过期了。", "good");
  // The first message names no host because a failed join passes no code on. The reason's own full
  // stop is cut before the message adds one, so it isn't doubled.
  expect(did).toEqual([
    "没连上：no good。还连着原来的。",
    "没连上 gate.example：连接码过期了。还连着原来的。",
  ]);
});

test("links that fail in one way at once are told of in one dialog, and later ones in another", async () => {
  const { did, links } = stand(true, true);
  const bad = () => links.deliver("halvexbot://setup?code=x");
  // All three reach the same message while the first dialog still stands, and only one gets
  // through. The message is forgotten once that dialog is answered, so the next failure is told
  // again.
  await Promise.all([bad(), bad(), bad()]);
  expect(did).toHaveLength(1);
  await bad();
  expect(did).toHaveLength(2);
});

test("links that come before the start wait, the newest alone; later ones act at once", async () => {
  const { did, links, connect } = stand(true);
  links.arrive("halvexbot://apps");
  links.arrive("https://elsewhere.example");
  links.arrive("halvexbot://bot?id=main");
  // Nothing has acted yet: the bot link has replaced the apps link, and the https address was
  // ignored.
  expect(did).toEqual([]);
  // The waiting link wins over the one among the arguments, so settings is never revealed.
  await links.begin(["halvexbot://settings"], connect);
  links.arrive("halvexbot://apps");
  expect(did).toEqual(["reveal halvexbot://bot?id=main", "connect", "focus", "reveal halvexbot://apps"]);
});
