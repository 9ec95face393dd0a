import { type Category, destinationParameters } from "../../shared/commands.ts";
import { excepts, quotes, ruleWords } from "../../shared/local.ts";
import { type Raw, string } from "../../shared/read.ts";

/** Taking down a meeting is nothing in the calendar. */
const heard = (rule: string, category: Category): string =>
  category === "calendar" ? rule.replace(/会议记录|记会议/g, " ") : rule;

/** A rule in the person's own words speaks of this call. What it quotes must then stand in the parameters. */
function mentions(rule: string, category: Category, params: Raw): boolean {
  const text = heard(rule, category);
  if (!ruleWords[category].some((word) => text.includes(word))) return false;
  const targets = [...rule.matchAll(quotes)].map(([, target = ""]) => target);
  const content = JSON.stringify(params);
  return targets.length === 0 || targets.some((target) => content.includes(target));
}

/** As it is read: nothing between the letters that nobody sees, and no letters that only look like others. */
function asRead(params: Raw): Raw {
  const known = read.get(params);
  if (known) return known;
  const text = JSON.stringify(params).replace(/[\p{Cf}\p{DI}\s]/gu, "");
  const made = { text: text.normalize("NFKC") };
  read.set(params, made);
  return made;
}

const read = new WeakMap<Raw, Raw>();

/** A rule wants the person to be asked about this call. */
export function asksFor(rule: string, category: Category, params: Raw): boolean {
  const meant = excepts.test(rule) ? rule.replace(/[「『“"」』”]/g, " ") : rule;
  return mentions(meant, category, params) || mentions(meant, category, asRead(params));
}

/** What is quoted between these is an entry's own words, and not what it goes into. */
const beforeWords = /(?:带|含|叫|有|写着|提到|关于|标题|题为|名为|加|新建|添加|建|记)[着了是为有]?\s*$/;
const afterPlace = /^.[的这个\s]*(?:日历|清单|列表|文件夹|里|中)/;
const written = ["title", "notes", "location", "body"];

/**
 * A rule lets this new entry pass unasked. The calendar, list or folder that it quotes has to be the one that the entry
 * goes into, and nothing but what will be written counts as the entry's words.
 */
export function allows(rule: string, command: string, category: Category, params: Raw): boolean {
  if (excepts.test(rule) || !mentions(rule, category, params)) return false;
  const places: string[] = [];
  const words: string[] = [];
  for (const { index, 0: quoted, 1: target = "" } of rule.matchAll(quotes)) {
    const place = afterPlace.test(rule.slice(index + quoted.length - 1));
    (!place && beforeWords.test(rule.slice(0, index)) ? words : places).push(target);
  }
  const place = Object.entries(destinationParameters).find(([one]) => one === command)?.[1];
  const content = written.map((name) => string(params[name])).join("\n");
  return (
    (places.length === 0 || (place !== undefined && places.includes(string(params[place])))) &&
    (words.length === 0 || words.some((word) => content.includes(word)))
  );
}
