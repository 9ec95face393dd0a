// Readers of values from outside: a wrong type counts as absent, and nothing here ever fails.

export type Raw = Readonly<Record<string, unknown>>;

declare const meant: unique symbol;

/** A value from outside that should be a T. Nobody has checked it; the readers below know its members' names. */
export type Outside<T> = { readonly [meant]?: T } | string | number | boolean | null | undefined;

/** The members that a record from outside should have, each still unchecked. */
export type Fields<T> = unknown extends T
  ? Raw
  : { readonly [K in keyof T]?: Outside<Exclude<T[K], undefined | null>> };

type RecordIn<T> = unknown extends T ? T : Exclude<T, string | number | boolean | readonly unknown[]>;
type EntryIn<T> = unknown extends T ? T : T extends readonly (infer E)[] ? E : never;

const nothing = Object.freeze({});

export function isRecord<T>(value: Outside<T>): value is Outside<T> & Fields<RecordIn<T>>;
export function isRecord(value: unknown): value is Raw;
export function isRecord(value: unknown): boolean {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

export function record<T>(value: Outside<T>): Fields<RecordIn<T>>;
export function record(value: unknown): Raw;
export function record(value: unknown): Raw {
  return isRecord(value) ? value : nothing;
}

export function list<T>(value: Outside<T>): readonly Outside<EntryIn<T>>[];
export function list(value: unknown): readonly unknown[];
export function list(value: unknown): readonly unknown[] {
  return Array.isArray(value) ? value : [];
}

/** The texts of a list, as they stand. */
export const texts = (value: unknown): string[] => list(value).filter((one) => typeof one === "string");

/** The texts of a record by their names, as they stand. */
export const namedTexts = (value: unknown): Record<string, string> =>
  Object.fromEntries(
    Object.entries(record(value)).filter((entry): entry is [string, string] => typeof entry[1] === "string"),
  );

/** The first `most` entries of a list; an entry that is no record counts as an empty one. */
export function records<T>(value: Outside<T>, most?: number): Fields<RecordIn<EntryIn<T>>>[];
export function records(value: unknown, most?: number): Raw[];
export function records(value: unknown, most = Number.POSITIVE_INFINITY): Raw[] {
  return list(value).slice(0, most).map(record);
}

/** At most `length` UTF-16 units from the start, without leaving half a character at the end. */
export function cut(text: string, length: number): string {
  if (text.length <= length) return text;
  const last = text.charCodeAt(length - 1);
  return text.slice(0, last >= 0xd800 && last < 0xdc00 ? length - 1 : length);
}

/** Signs that turn the text behind them around: an amount would read backwards. */
const turning = /[\u202a-\u202e\u2066-\u2069]+/g;

export const unturned = (text: string): string => text.replace(turning, "");

/** Marks that spell words for programs and that nobody sees, except where they are a flag or the shape of a Chinese letter. */
const hidden =
  /[\u{e0000}-\u{e007f}](?<!\u{1f3f4}[\u{e0030}-\u{e007f}]{1,6})|[\u{e0100}-\u{e01ef}](?<!\p{Script=Han}.)/gu;

/** Without words between the letters that a Bot would read, and a person not. */
export const withoutHidden = (text: string): string =>
  text.includes("\udb40") ? text.replace(hidden, "") : text;

/**
 * A text, trimmed and then cut, without half characters, which no address can hold, and without signs that change
 * how others read or that nobody sees; empty for anything else.
 */
export const text = (value: unknown, length = 400): string =>
  typeof value === "string" ? cut(withoutHidden(unturned(value)).trim().toWellFormed(), length) : "";

/** A text as it stands; empty for anything else. */
export const string = (value: unknown): string => (typeof value === "string" ? value : "");

/** The same; anything else is none. */
export const written = (value: unknown): string | undefined =>
  typeof value === "string" ? value : undefined;

/** A text as it stands, a number or a boolean in its plain form; empty for anything else. */
export const worded = (value: unknown): string =>
  typeof value === "string" || typeof value === "number" || typeof value === "boolean" ? String(value) : "";

/** A finite number. */
export const number = (value: unknown): number | undefined =>
  typeof value === "number" && Number.isFinite(value) ? value : undefined;

/** The same; anything else is none. */
export const amount = (value: unknown): number => number(value) ?? 0;

export const flag = (value: unknown): boolean => value === true;

/** Milliseconds since 1970 that a calendar can show. */
export const moment = (value: unknown): number | undefined =>
  Math.abs(number(value) ?? Number.NaN) <= 8.64e15 ? number(value) : undefined;

/** A finite number, also one that is written as a text. */
export const numeric = (value: unknown): number | undefined =>
  number(typeof value === "string" && value.trim() ? Number(value) : value);

const matching =
  (pattern: RegExp) =>
  (value: unknown, length = 600): string => {
    const address = text(value, length);
    return pattern.test(address) ? address : "";
  };

/** An http or https address without white space; empty for anything else. */
export const webAddress = matching(/^https?:\/\/\S+$/);

/** The same, https alone. */
export const secureAddress = matching(/^https:\/\/\S+$/);

/** The record that a JSON text holds. */
export function jsonRecord(value: unknown): Raw | undefined {
  if (typeof value !== "string" || !/^\s*\{/.test(value)) return undefined;
  try {
    return JSON.parse(value) as Raw;
  } catch {
    return undefined;
  }
}

type Readers = Readonly<Record<string, (value: unknown) => unknown>>;

/** What readers make of a record, one for each member. A member whose reader answers undefined stays away. */
type Shaped<S extends Readers> = {
  [K in keyof S as undefined extends ReturnType<S[K]> ? never : K]: ReturnType<S[K]>;
} & {
  [K in keyof S as undefined extends ReturnType<S[K]> ? K : never]?: Exclude<ReturnType<S[K]>, undefined>;
};

/**
 * The reader of a record, written once: `const readApp = shape({ id: string, slot: number })`. Its type is
 * `ReturnType<typeof readApp>`.
 */
export function shape<S extends Readers>(members: S): (value: unknown) => Shaped<S> {
  const readers = Object.entries(members);
  return (value) => {
    const from = record(value);
    const read: Record<string, unknown> = {};
    for (const [name, reader] of readers) {
      const member = reader(from[name]);
      if (member !== undefined) read[name] = member;
    }
    return read as Shaped<S>;
  };
}

/** For a member that stays away when it is missing or empty. */
export const given =
  <T>(read: (value: unknown) => T) =>
  (value: unknown): T | undefined =>
    (value ? read(value) : undefined) || undefined;

/** For a text of at most that length. */
export const upTo =
  (length: number) =>
  (value: unknown): string =>
    text(value, length);

/** For one of these words; anything else counts as the first. */
export const oneOf =
  <T extends string | undefined>(first: T, ...others: T[]) =>
  (value: unknown): T => {
    const word = text(value);
    return others.find((other) => other === word) ?? first;
  };

const isEmpty = (value: unknown): boolean =>
  value === undefined || value === "" || (Array.isArray(value) && value.length === 0);

type With<T, K> = T & Required<Pick<T, K & keyof T>>;

/** For a record that counts as absent while one of these members is missing or empty. */
export const needing =
  <T extends { [M in K]?: unknown }, K extends string>(read: (value: unknown) => T, ...needed: K[]) =>
  (value: unknown): With<T, K> | undefined => {
    const one = read(value);
    return needed.some((name) => isEmpty(one[name])) ? undefined : (one as With<T, K>);
  };

/** For the first `most` records of a list; one that counts as absent is left out. */
export const many =
  <T>(read: (value: unknown) => T, most?: number) =>
  (value: unknown): NonNullable<T>[] =>
    records(value, most)
      .map((one) => read(one))
      .filter((one) => one !== undefined && one !== null);

const deepest = 500;

/** Records nested so deep that they can be read but not passed on: whoever walks them runs out of stack. */
export const isTooDeep = (value: unknown, left = deepest): boolean =>
  typeof value === "object" &&
  value !== null &&
  (left === 0 || Object.values(value).some((one) => isTooDeep(one, left - 1)));

/** The members that hold something: neither absent nor an empty text. */
export function filled<T extends object>(members: T): { [K in keyof T]?: Exclude<T[K], undefined | ""> } {
  const kept = Object.entries(members).filter(([, value]) => value !== undefined && value !== "");
  return Object.fromEntries(kept) as { [K in keyof T]?: Exclude<T[K], undefined | ""> };
}
