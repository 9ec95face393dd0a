import { randomUUID } from "node:crypto";
import { join } from "node:path";
import { cut, isRecord, type Raw, record, string, text } from "../../shared/read.ts";
import type { VaultInput, VaultItem, VaultKind } from "../../shared/records.ts";
import { host } from "../../shared/site.ts";
import type { Desktop, Sealing } from "../desktop/desktop.ts";
import { isOnlyAside, readStored, writeStored } from "../disk.ts";
import { registrable } from "./site.ts";

type Stored = VaultItem & { sealed: string };
type Values = Record<string, string>;

/** What an entry of each kind holds. */
export const fieldsOf: Readonly<Record<VaultKind, readonly string[]>> = {
  login: ["username", "password"],
  card: ["number", "expiry", "holder", "cvc"],
  address: ["name", "phone", "line1", "line2", "city", "region", "postal", "country"],
  secret: ["value"],
};

const damaged = "这台电脑上保险库的文件坏了，读不出来。原来的文件还留着；从备份里取回它，或者重新存一次";
const useless = "这台电脑的钥匙串用不了，保险库存不进去";
const foreign = "钥匙串打不开这一条，可能是从别的电脑带来的。删掉它，再存一次吧";

const required: Partial<Record<VaultKind, [field: string, complaint: string]>> = {
  login: ["password", "密码要填"],
  card: ["number", "卡号要填"],
  secret: ["value", "内容要填"],
};

const mostItems = 500;
const longestValue = 2000;
const mostCandidates = 8;

function mask(value: string): string {
  if (!value) return "";
  const [name = "", place] = value.split("@");
  if (place !== undefined) return `${name.slice(0, 2)}•••@${place}`;
  return value.length <= 4 ? "••••" : `${value.slice(0, 2)}•••${value.slice(-2)}`;
}

function hintOf(kind: VaultKind, { username = "", number = "", city, line1 }: Values): string {
  if (kind === "login") return mask(username);
  if (kind === "card") return `•••• ${number.replace(/\D/g, "").slice(-4)}`;
  if (kind === "address") return cut([city, line1].filter(Boolean).join(" · "), 40);
  return "";
}

const isKind = (value: unknown): value is VaultKind =>
  typeof value === "string" && Object.hasOwn(fieldsOf, value);

const isStored = (value: unknown): value is Stored =>
  isRecord(value) &&
  isKind(value.kind) &&
  [value.id, value.label, value.hint, value.sealed].every((one) => typeof one === "string") &&
  typeof value.createdAt === "number";

const shown = ({ sealed: _, ...item }: Stored): VaultItem => item;

/** Never quotes what it could not read. */
function valuesIn(text: string): Values {
  try {
    return record(JSON.parse(text)) as Values;
  } catch {
    throw new Error("这一条的内容坏了，读不出来");
  }
}

/** The person's logins, cards, addresses and other secrets. Their values are sealed by the system or not stored. */
export interface Secrets {
  /** The entries without their values, the one used last first. */
  vaultList(): VaultItem[];
  /** Adds an entry, or changes the one of this id; fields left empty then stay as they were. */
  vaultPut(input: VaultInput): VaultItem;
  vaultDelete(id: string): void;
  /** The entries that suit a page of this site, the best first. */
  candidates(site: string, kind?: VaultKind, hint?: string): VaultItem[];
  /** An entry with its values, to be filled into a page; counts as a use. */
  reveal(id: string): { item: VaultItem; values: Values } | null;
}

export function openSecrets(
  data: string,
  desktop: Pick<Desktop, "sealing">,
  now: () => number = Date.now,
): Secrets {
  const path = join(data, "vault-items.json");

  function understand(content: Buffer): unknown[] {
    const entries: unknown = JSON.parse(String(content));
    if (!Array.isArray(entries)) throw new Error("no list of entries");
    return entries;
  }

  /** Everything in the file, also what another version put there. */
  const load = (): unknown[] =>
    readStored(path, understand, () => console.warn("[secrets] unreadable, set aside")) ?? [];
  const save = (entries: unknown[]) => writeStored(path, JSON.stringify(entries, null, 1));
  const withId = (entries: unknown[], id?: string) => entries.filter(isStored).find((one) => one.id === id);

  /** The system's own errors say nothing to a person. */
  function sealed<T>(use: (sealing: Sealing) => T, failure: string): T {
    const { sealing } = desktop;
    if (!sealing) throw new Error(useless);
    try {
      return use(sealing);
    } catch {
      throw new Error(failure);
    }
  }
  const seal = (values: Values) =>
    Buffer.from(sealed((by) => by.seal(JSON.stringify(values)), useless)).toString("base64");
  const open = (entry: Stored) =>
    valuesIn(sealed((by) => by.unseal(Buffer.from(entry.sealed, "base64")), foreign));

  function vaultList(): VaultItem[] {
    const entries = load();
    if (isOnlyAside(path)) throw new Error(damaged);
    return entries
      .filter(isStored)
      .map(shown)
      .sort((a, b) => (b.usedAt ?? b.createdAt) - (a.usedAt ?? a.createdAt));
  }

  return {
    vaultList,
    vaultPut(input) {
      const { kind } = input;
      if (!isKind(kind)) throw new Error("保险库里没有这种东西");
      const entries = load();
      const before = withId(entries, input.id);
      const old = before ? open(before) : {};
      const typed = record(input.values);
      const given: Raw = { ...typed, username: string(typed.username).trim() };
      const values = Object.fromEntries(
        fieldsOf[kind].map((field) => [field, string(given[field]) || string(old[field])]),
      );
      if (Object.values(values).some(({ length }) => length > longestValue))
        throw new Error(`内容太长了，每一项最多 ${longestValue} 个字`);
      const [field = "", complaint] = required[kind] ?? [];
      if (complaint && !values[field]) throw new Error(complaint);
      if (!before && entries.length >= mostItems) throw new Error("保险库满了");

      const site = host(string(input.site));
      const item: Stored = {
        id: before?.id ?? randomUUID(),
        kind,
        label: text(input.label, 80) || site || "未命名",
        ...(site && { site }),
        hint: hintOf(kind, values),
        createdAt: before?.createdAt ?? now(),
        ...(before?.usedAt && { usedAt: before.usedAt }),
        sealed: seal(values),
      };
      save(before ? entries.map((one) => (one === before ? item : one)) : [...entries, item]);
      return shown(item);
    },
    vaultDelete(id) {
      const entries = load();
      const gone = withId(entries, id);
      if (gone) save(entries.filter((one) => one !== gone));
    },
    candidates(site, kind, hint = "") {
      const wanted = host(site);
      const items = vaultList().filter((item) => !kind || item.kind === kind);
      const exact = items.filter((item) => item.site && item.site === wanted);
      const same = items.filter(
        (item) =>
          item.site && wanted && item.site !== wanted && registrable(item.site) === registrable(wanted),
      );
      const loose = items.filter((item) => !item.site && (item.kind !== "login" || !wanted));
      const joined = [...exact, ...same, ...loose];
      const named = joined.filter((item) =>
        `${item.label} ${item.hint}`.toLowerCase().includes(hint.toLowerCase()),
      );
      return (named.length > 0 ? named : joined).slice(0, mostCandidates);
    },
    reveal(id) {
      const entries = load();
      const found = withId(entries, id);
      if (!found) return null;
      const values = open(found);
      const used = { ...found, usedAt: now() };
      save(entries.map((one) => (one === found ? used : one)));
      return { item: shown(used), values };
    },
  };
}
