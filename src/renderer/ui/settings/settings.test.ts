/*
 * Tests the plain logic behind the settings pages: links to sections, the words for updates and
 * plans, usage figures, backups, the vault and the rules shared with the gateway. Hosts are small
 * fakes that record what was asked, so a test can check both the result and the requests. The
 * rules tests share the send queue that rules.ts keeps in its module, so each must await its sends
 * before it ends.
 */
import { describe, expect, test } from "vitest";
import type { Host } from "../../../shared/channels.ts";
import type { UpdateState } from "../../../shared/records.ts";
import { rulesKey } from "../../app/surroundings/gateway.ts";
import { backupLabel, readBackups, restoreBackup } from "../entry/backups.ts";
import { flawOf, matching, sourceOf } from "../entry/person-vault.ts";
import { costText, fmt, parse } from "../entry/usage.ts";
import { readGrants } from "./Grants.tsx";
import { describePlan, readPlan } from "./plan.ts";
import { type Rules, sendRules, settleRules, sharedRules, withOwn } from "./rules.ts";
import { homeOf } from "./sections.ts";
import { updateLine } from "./update-words.ts";

test("only sections that stand in the settings lead to a page", () => {
  // "quick" is no known section, and "constructor" is one only by inheritance; both lead nowhere,
  // as does a missing name.
  expect(["updates", "devices", "quick", "constructor", undefined].map(homeOf)).toEqual([
    "about",
    "computer",
    undefined,
    undefined,
    undefined,
  ]);
});

test("an update says where it stands", () => {
  // The size is exactly 1024 ** 3, the first that is written in GB.
  const next = { version: "1.4.2", build: "9", notes: "", size: 1_073_741_824 };
  const line = (state: Partial<UpdateState>) => updateLine({ phase: "idle", ...state } as UpdateState);
  expect(line({ phase: "downloading", next, progress: 0.456 })).toBe("正在下载 1.4.2 · 46%");
  expect(line({ phase: "available", next })).toBe("有新版本 1.4.2（1.0 GB）");
  // 300,000 bytes are 0.29 of a megabyte and would round to 0; the least that is shown is 1.
  expect(line({ phase: "available", next: { ...next, size: 300_000 } })).toContain("1 MB");
  expect(line({})).toBe("");
});

describe("usage", () => {
  // "a/x" with 4 tokens and "b/x" with 3 share the name after the slash, so they become one model
  // of 7 under the first id. The text given for input and the NaN both count as 0.
  test("models of one name are one, whoever serves them, and wrong numbers count nothing", () => {
    const totals = (totalTokens: unknown) => ({ totals: { totalTokens } });
    const report = parse(
      {
        totals: { totalTokens: 10, cacheRead: 2, cacheWrite: 3, input: "many" },
        aggregates: {
          byModel: [
            { model: "a/x", ...totals(4) },
            { id: "b/x", count: 2, ...totals(3) },
            { model: "y", ...totals(Number.NaN) },
          ],
          byAgent: [{ agentId: "main", ...totals(7) }],
        },
      },
      { providers: [{ provider: "a", windows: [{ label: "5 小时", usedPercent: 12 }] }] },
    );
    // Cached is what was read and written together, 2 + 3.
    expect(report).toMatchObject({ cached: 5, input: 0, bots: [{ id: "main", tokens: 7 }] });
    expect(report.models).toEqual([
      { id: "a/x", tokens: 7, count: 2 },
      { id: "y", tokens: 0 },
    ]);
    expect(report.windows).toEqual([{ provider: "a", label: "5 小时", percent: 12 }]);
  });

  test("large numbers are short, and a cost that nobody knows is no zero", () => {
    // Thousands are rounded to whole ones, so 1500 becomes 2K, while millions keep one decimal.
    expect([999, 1234, 1500, 999_500, 2_148_400].map(fmt)).toEqual(["999", "1K", "2K", "1000K", "2.1M"]);
    // A cost of 0 with replies that have no price says that it can't be worked out. With a partial
    // cost the sum is marked as rough, 1.239 as $1.24, and the unpriced replies are counted.
    expect(costText({ cost: 0, tokens: 5, missing: 5 })).toBe("算不出（模型没有价格）");
    expect(costText({ cost: 1.239, tokens: 5, missing: 2 })).toBe("约 $1.24（2 次回复没有价格）");
  });
});

test("a plan leads nowhere but to a web page", () => {
  // An address with another scheme than the web's is emptied, yet the rest of the plan is still
  // read.
  const plan = readPlan({ plan: { id: "plus" }, billingUrl: "javascript:alert(1)", status: "past_due" })!;
  expect(plan.billingUrl).toBe("");
  expect(describePlan(plan)).toBe("上次扣款没成功");
  expect(readPlan("no")).toBeUndefined();
});

test("backups are called by their day unless they have a name", () => {
  // Months count from 0, so 2 is March. Noon in local time keeps the day the same wherever the
  // test runs.
  const savedAt = new Date(2026, 2, 1, 12).getTime();
  expect(backupLabel({ kind: "undo", savedAt })).toBe("上次恢复之前");
  expect(backupLabel({ kind: "daily", savedAt })).toBe("3月1日（周日）");
  // Only the last one is usable: the first has an empty id, the second no time, and 1e20 lies
  // beyond what a Date can hold.
  const listed = [{ id: "", savedAt }, { id: "a" }, { id: "b", savedAt: 1e20 }, { id: "c", savedAt }];
  expect(readBackups({ backups: listed }).map(({ id }) => id)).toEqual(["c"]);
});

// The id "previous" names a slot whose content changes, so the id alone doesn't tell which backup
// was meant; the time of saving has to match too.
test("no backup is restored that took the place of the one that was chosen", async () => {
  const asked: string[] = [];
  const session = async (path: string) => {
    asked.push(path);
    return { backups: [{ id: "previous", kind: "previous", savedAt: 2 }] };
  };
  // The fake lists a backup saved at 2. Asked for the one from 1, the call must stop after the
  // listing, with no restart requested; asked for 2, it goes on to the restart.
  const restore = (savedAt: number) =>
    restoreBackup({ session } as Partial<Host> as Host, {
      id: "previous",
      kind: "previous",
      savedAt,
      size: 0,
    });
  await expect(restore(1)).rejects.toThrow("换成了新的");
  expect(asked).toEqual(["/session/backups"]);
  await restore(2);
  expect(asked.at(-1)).toBe("/session/restart?mode=reset&backup=previous");
});

describe("the vault", () => {
  test("the cloud gets only what was typed, under an address that holds any id", async () => {
    const asked: unknown[] = [];
    const source = sourceOf("cloud", {
      async session(...question: unknown[]) {
        asked.push(question);
        return { items: [{ id: "1", kind: "contact", label: "家", summary: "林夏", hint: "东京" }] };
      },
    } as never);
    // The slash in the id has to be escaped, or it would split the path. The blank username is
    // left out of the request, while the password keeps its spaces, since they may belong to it.
    await source.put({ id: "a/b", kind: "login", label: "店", values: { username: " ", password: " p " } });
    // Without an id the entry is new and is posted. The cloud's word for an address is "contact",
    // and the source translates it in both directions.
    await source.put({ kind: "address", label: "家", values: {} });
    const pasted = { site: " https://www.Shop.example/login?from=1 ", values: { username: " lin " } };
    await source.put({ id: "c", kind: "login", label: "店", ...pasted });
    expect(asked).toMatchObject([
      ["/session/vault/a%2Fb", { method: "PATCH", body: { label: "店", values: { password: " p " } } }],
      ["/session/vault", { method: "POST", body: { kind: "contact" } }],
      ["/session/vault/c", { body: { site: "shop.example", values: { username: "lin" } } }],
    ]);
    const [entry] = await source.list();
    // The summary and the hint of the cloud are joined into one hint, which the search below then
    // finds by its second half.
    expect(entry).toMatchObject({ kind: "address", hint: "林夏 · 东京" });
    expect(matching([entry!], "all", " 东京")).toHaveLength(1);
    expect(matching([entry!], "card", "")).toHaveLength(0);
  });

  // The fake stores the item before it throws, like a server whose answer got lost. Another put of
  // the same card must find that item rather than store a second.
  test("an entry that got through without an answer is not there twice after another try", async () => {
    const items = [{ id: "0", kind: "card", label: "工资卡" }];
    let answers = false;
    const source = sourceOf("cloud", {
      async session(_: string, init?: { body: object }) {
        if (!init) return { items };
        items.push({ id: String(items.length), ...(init.body as { kind: string; label: string }) });
        if (!answers) throw new Error("没有回应");
      },
    } as never);
    // Item "0" has the same kind and label but was there before the put, so it must not be
    // mistaken for the one that got through.
    await source.list();
    const card = { kind: "card", label: "工资卡", values: { number: "1" } } as const;
    await expect(source.put(card)).rejects.toThrow("没有回应");
    await source.put(card);
    // The old card and the new one. The fake adds an item for every request with a body, so the
    // second put sent none.
    expect(items).toHaveLength(2);
    answers = true;
    await source.put(card);
    // Once a put has succeeded, the same card again is a new wish and is stored.
    expect(items).toHaveLength(3);
  });

  test("a card without its number is refused, and so is what is too long, or no site", () => {
    const card = { kind: "card", label: "工资卡", values: { number: " " } } as const;
    // A number of only spaces counts as missing. With an id the entry exists already, so an empty
    // number is no flaw there.
    expect(flawOf(card)).toBe("卡号要填");
    expect(flawOf({ ...card, id: "1" })).toBeUndefined();
    const draft = { kind: "secret", label: "key", values: { value: "x".repeat(2001) } } as const;
    expect(flawOf(draft)).toContain("内容太长了");
    const site = (name: string) => flawOf({ ...draft, values: {}, site: name });
    // A bare name in Chinese is refused as a site, but a full address with such a host passes, and
    // so does a single word like "wiki".
    expect(["携程网", "https://携程.中国/", "wiki"].map((name) => site(name) === undefined)).toEqual([
      false,
      true,
      true,
    ]);
    expect(flawOf({ ...draft, label: "名".repeat(81), values: {} })).toContain("名字太长了");
  });

  test("grants that still count come first", () => {
    // The used grant has the latest end, 9, and still comes last: status goes before time. Among
    // the active ones the later end is first.
    const grants = [
      { id: "old", status: "used", until: 9 },
      { id: "soon", status: "active", until: 1 },
      { id: "later", status: "active", until: 2 },
    ];
    expect(readGrants({ grants }).map(({ id }) => id)).toEqual(["later", "soon", "old"]);
  });
});

describe("rules that this computer and the gateway share", () => {
  const none: Rules = { ask: [], allow: [] };
  const own: Rules = { ask: ["付钱"], allow: [] };

  // Builds a gateway that holds the given rules, or is offline for null, and a memory with the
  // given standing. The gateway records what is set but keeps answering with the rules it began
  // with.
  function meet(theirs: Rules | null, standing?: string) {
    const kept = new Map(standing ? [[rulesKey, standing]] : []);
    const sent: unknown[] = [];
    const host = {
      async call(method: string, params: unknown) {
        if (!theirs) throw new Error("offline");
        if (method === "halvex.rules.set") sent.push(params);
        return theirs;
      },
    };
    const memory = {
      getItem: (key: string) => kept.get(key) ?? null,
      setItem: (key: string, value: string) => void kept.set(key, value),
    };
    return { host: host as never, memory, sent, kept };
  }

  // Each row gives the gateway's rules, the remembered standing, the rules that should hold after
  // settling, and how many times rules were sent. The first two rows differ only in the standing:
  // an empty gateway is filled when it never had the rules, and believed when it had.
  test.each<[string, Rules | null, string | undefined, Rules, number]>([
    ["an empty gateway gets them the first time", none, undefined, own, 1],
    ["emptied elsewhere, they are gone here too", none, "shared", none, 0],
    ["a change that never arrived goes out first", { ask: [], allow: ["旧"] }, "unsent", own, 1],
    ["the gateway's hold otherwise", { ask: [], allow: ["新"] }, "shared", { ask: [], allow: ["新"] }, 0],
    ["without an answer nothing changes", null, "shared", own, 0],
  ])("%s", async (_, theirs, standing, settled, count) => {
    const { host, memory, sent } = meet(theirs, standing);
    expect(await settleRules(host, memory, own)).toEqual(settled);
    expect(sent).toHaveLength(count);
  });

  test("those written for other Bots hold here, and this gateway doesn't hear of them", async () => {
    // The rule under "here" is also in "ask". It is taken out before the gateway gets the rest,
    // and withOwn puts it back in front afterwards.
    const mine: Rules = { ask: ["付钱", "房租"], allow: [], here: ["房租"] };
    const { host, memory, sent } = meet(none);
    const settled = await settleRules(host, memory, sharedRules(mine));
    expect(sent).toEqual([own]);
    expect(withOwn(settled, mine)).toEqual({ ...mine, ask: ["房租", "付钱"] });
  });

  test("a change is kept as not sent until the gateway has it", async () => {
    const lost = meet(null, "shared");
    // The send doesn't reject when the gateway is away; the failure shows only in the standing,
    // which goes out at the next settling.
    await sendRules(lost.host, lost.memory, own);
    expect(lost.kept.get(rulesKey)).toBe("unsent");
  });

  test("a change is made to what another device has written meanwhile", async () => {
    const { host, memory, sent, kept } = meet({ ask: ["发信"], allow: ["看"] }, "shared");
    const add = ({ ask, allow }: Rules): Rules => ({ ask: [...ask, "付钱"], allow });
    // The change is made to the gateway's list, not to this computer's, so the other device's rule
    // survives.
    expect(await sendRules(host, memory, own, add)).toEqual({ ask: ["发信", "付钱"], allow: ["看"] });
    // One that went missing before is only here.
    kept.set(rulesKey, "unsent");
    // With an earlier change still unsent, making only the new one there would lose the old. So
    // the change is ignored and this computer's rules go out whole.
    expect(await sendRules(host, memory, own, add)).toEqual(own);
    expect(sent).toEqual([{ ask: ["发信", "付钱"], allow: ["看"] }, own]);
  });

  test("an answer to an earlier change doesn't stand for the last one, which was lost", async () => {
    const { host, memory, kept } = meet(none);
    // Neither send is awaited before the other starts, so both are counted as on their way. When
    // the first succeeds one is still left, so it doesn't write "shared"; the second then fails
    // and "unsent" stays.
    const early = sendRules(host, memory, own);
    const lost = sendRules(meet(null).host, memory, none);
    await Promise.all([early, lost]);
    expect(kept.get(rulesKey)).toBe("unsent");
  });
});
