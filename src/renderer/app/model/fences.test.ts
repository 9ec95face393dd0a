/*
 * Pins how fenced JSON blocks for forms, session boards and turn notes are lifted out of a
 * message, and what their parsers accept. The extract functions return the remaining text together
 * with the parsed block, while the strip functions return only text. Further tests feed JSON
 * straight to the parsers, then pass the results on to the functions that word an answer, a quote
 * or a preview.
 */
import { expect, test } from "vitest";
import {
  extractForm,
  extractSessions,
  extractTurn,
  formAnswer,
  formMissing,
  parseForm,
  parseSessions,
  parseTurn,
  sessionQuote,
  stripForm,
  stripSessions,
  turnPreview,
} from "./fences.ts";

const form = '```halvex-form\n{"fields":[{"label":"名字"}]}\n```';

// An undefined rest means that the text has to stay as it was. An unfinished block is hidden
// although it yields no form yet, whereas a closed one with broken JSON stays visible. Of two
// forms, one call takes only the first.
test.each([
  ["around it", `先填一下：\n${form}\n谢谢`, "先填一下：\n谢谢", true],
  ["behind it on its last line", `${form} 谢谢`, "谢谢", true],
  ["before it on its first line", `好的 ${form}`, "好的", true],
  ["of a second one", `${form}\n${form}`, form, true],
  ["before an unfinished one", '好的\n```halvex-form\n{"fields":[{"la', "好的", false],
  ["before the first letter of its body", "好的\n```halvex-form", "好的", false],
  ["of a broken one", '好的\n```halvex-form\n{"fields":\n```\n谢谢', undefined, false],
  ["of an example in code", `写法：\n\`\`\`\`markdown\n${form}\n\`\`\`\``, undefined, false],
  [
    "after other code",
    `~~~\n\`\`\`\n~~~\n\`\`\`js\n1\n\`\`\`\n${form}`,
    "~~~\n```\n~~~\n```js\n1\n```",
    true,
  ],
  ["that only speaks of one", "用 ```halvex-form 开头就行，后面写 JSON。", undefined, false],
  [
    "that speaks of one first",
    `用 \`\`\`halvex-form 开头，比如：\n${form}`,
    "用 ```halvex-form 开头，比如：",
    true,
  ],
  ["without any", "好的", undefined, false],
])("a form leaves the text %s", (_, text, rest = text, found) => {
  // Where no form is expected, spreading false adds no key, so a returned form would fail the
  // comparison.
  expect(extractForm(text)).toEqual({
    text: rest,
    ...(found && { form: expect.objectContaining({ title: "需要你填一下", submit: "提交" }) }),
  });
  expect(stripForm(text)).toBe(rest);
});

test("boards and turn notes are taken out one after the other", () => {
  const board = '```halvex-sessions\n{"running":[{"tag":"00ff"}]}\n```';
  // The line breaks in the body are JSON escapes, so its inner backticks never begin a line of the
  // message and must not end the block.
  const note = '```halvex-turn\n{"tag":"00ff","body":"见下：\\n```js\\n1\\n```"}\n```';
  const text = `一\n${note}\n二\n${board}\n三`;
  expect(extractSessions(text)).toMatchObject({
    text: `一\n${note}\n二\n三`,
    board: { running: [{ tag: "00ff" }] },
  });
  expect(extractTurn(text)).toMatchObject({
    text: `一\n二\n${board}\n三`,
    note: { body: "见下：\n```js\n1\n```" },
  });
  // Stripping removes the turn note along with the board, unlike extractSessions, which leaves the
  // note in place.
  expect(stripSessions(text)).toBe("一\n二\n三");
});

const fields = (...entries: unknown[]) => JSON.stringify({ fields: entries });
const options = (count: number) => Array.from({ length: count }, (_, index) => index);

// One bad field voids the whole form. A field without an id gets one from its position, so the
// second field here becomes "f1" and collides with the explicit "f1".
test.each([
  ["no JSON", "{"],
  ["no record", "[1]"],
  ["no fields", "{}"],
  ["nine fields", fields(...options(9).map((label) => ({ label: String(label) })))],
  ["two fields of one id", fields({ id: "f1", label: "一" }, { label: "二" })],
  ["an unknown kind", fields({ label: "日子", type: "date" })],
  ["a blank label", fields({ label: "一" }, { label: " " })],
  ["a field that is none", fields({ label: "一" }, null)],
  ["a choice of nothing", fields({ label: "一", type: "choice", options: [null] })],
  ["a choice of thirteen", fields({ label: "一", type: "multi", options: options(13) })],
])("a form with %s is none", (_, body) => {
  expect(parseForm(body)).toBeUndefined();
});

test("a form's fields get their defaults and limits", () => {
  // Only a real true makes a field optional, so "yes" doesn't. The second label is 81 UTF-16 units
  // long; cutting it at 80 would split the emoji, so 79 characters remain.
  const body = {
    title: "题".repeat(100),
    submit: 7,
    note: "",
    fields: [
      { label: " 城市 ", type: "choice", options: ["\u202e上海", 2, null], optional: "yes", placeholder: "" },
      { id: "", label: `${"长".repeat(79)}😀` },
    ],
  };
  expect(parseForm(JSON.stringify(body))).toEqual({
    title: "题".repeat(80),
    submit: "提交",
    fields: [
      { id: "f0", label: "城市", kind: "choice", options: ["上海", "2"], optional: false, placeholder: "" },
      { id: "f1", label: "长".repeat(79), kind: "text", options: [], optional: false },
    ],
  });
});

test("a form's answer lists every field", () => {
  // The id "constructor" is also a name that every plain object inherits, so an unanswered field
  // must not pick up that inherited value.
  const trip = parseForm(
    JSON.stringify({
      title: "出差",
      fields: [
        { id: "constructor", label: "城市" },
        { id: "b", label: "座位", type: "choice", options: ["窗"], optional: true },
        { id: "c", label: "要带", type: "multi", options: ["电脑", "票", "伞"] },
        { id: "d", label: "过夜", type: "confirm" },
      ],
    }),
  )!;
  const empty = { text: {}, picks: {}, flags: {} };
  // The picks are in another order than the options; the answer follows the form's order.
  const full = { text: { constructor: " 上海 " }, picks: { c: ["伞", "电脑"] }, flags: { d: true } };
  expect(formAnswer(trip, empty)).toBe("【出差】\n城市：（没填）\n座位：（没填）\n要带：（没填）\n过夜：否");
  expect(formAnswer(trip, full)).toBe("【出差】\n城市：上海\n座位：（没填）\n要带：电脑、伞\n过夜：是");
  expect(formMissing(trip, { ...full, text: { constructor: " " } })).toBe(true);
  expect(formMissing(trip, { ...full, picks: {} })).toBe(true);
  // An unset confirm counts as "否", not as missing.
  expect(formMissing(trip, { ...full, flags: {} })).toBe(false);
});

test("a board keeps the sessions that have a tag", () => {
  const entry = (tag: unknown) => ({ tag, project: "网站", title: "", line: "好了吗", approve: true });
  // Only the last entry survives: a tag is four lower-case hex digits, and the number 1234 is
  // taken as text.
  const waiting = [entry("12aB"), entry("123"), entry("12345"), null, entry(1234)];
  // Lists are cut to 20 running sessions and six project names; the number 1 is dropped before the
  // names are counted.
  const board = parseSessions(
    JSON.stringify({ waiting, running: Array(25).fill(entry("ab01")), projects: [1, ..."abcdefg"] }),
  );
  expect(board).toMatchObject({ projects: [..."abcdef"] });
  expect(board?.running).toHaveLength(20);
  expect(board?.waiting).toEqual([{ tag: "1234", project: "网站", ago: "", line: "好了吗", approve: true }]);
  expect(sessionQuote(board!.waiting[0]!)).toBe("1234 · 网站");
  // An array still gives an empty board, whereas parseForm refuses one.
  expect(parseSessions("[]")).toEqual({ waiting: [], running: [], projects: [] });
  expect(parseSessions("7")).toBeUndefined();
});

// The title goes before the project, and for "ask" the question goes before the summary. The last
// row has no valid tag, so there is no note.
test.each([
  [{ project: "网站" }, "网站：做完了"],
  [{ project: "网站", kind: "perm" }, "网站：等你批准"],
  [{ project: "网站", title: " 首页 ", summary: "改好了", kind: "waiting" }, "首页：改好了"],
  [{ title: "首页", summary: "改好了", question: "上线吗？", kind: "ask" }, "首页：上线吗？"],
  [{ title: "首页", tag: "12g4" }, undefined],
])("the turn note %j shows as %s", (body, preview) => {
  // The row is spread last so that it can replace the valid tag.
  const note = parseTurn(JSON.stringify({ tag: "1234", options: [..."abcdefgh"], ...body }));
  expect(note && turnPreview(note)).toBe(preview);
  if (note) expect(note.options).toEqual([..."abcdef"]);
});
