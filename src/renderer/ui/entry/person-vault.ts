import type { Host } from "../../../shared/channels.ts";
import { given, many, moment, number, record, shape, string } from "../../../shared/read.ts";
import type { VaultInput, VaultItem, VaultKind } from "../../../shared/records.ts";
import { isHost, host as siteOf } from "../../../shared/site.ts";
import { makeOnce, type OnceOnly } from "../../app/see-through.ts";
import type { IconName } from "../kit/Icon.tsx";

export type VaultPlace = "cloud" | "mac";

export type VaultEntry = Omit<VaultItem, "hint"> & { hint?: string };

/** Where logins, cards and the like are kept: on the cloud computer, or in this Mac's keychain. */
export interface VaultSource {
  list(): Promise<VaultEntry[]>;
  put(draft: VaultInput): Promise<unknown>;
  remove(id: string): Promise<unknown>;
  kinds: readonly VaultKind[];
  /** An entry's site can be changed, but not taken away. */
  keepsSite?: true;
  /** Stands under a new entry. */
  note: string;
  /** Stands under an empty list. */
  empty: string;
}

export const kindNames: Record<VaultKind, string> = {
  login: "登录信息",
  card: "支付",
  address: "联系信息",
  secret: "密钥",
};

export const kindIcons = {
  login: "key",
  card: "card",
  address: "home",
  secret: "lock",
} as const satisfies Record<VaultKind, IconName>;

interface VaultField {
  key: string;
  label: string;
  /** Typed unseen. */
  secret?: true;
  placeholder?: string;
}

export const fields: Record<VaultKind, readonly VaultField[]> = {
  login: [
    { key: "username", label: "用户名或邮箱" },
    { key: "password", label: "密码", secret: true },
  ],
  card: [
    { key: "number", label: "卡号", secret: true },
    { key: "expiry", label: "有效期", placeholder: "MM/YY" },
    { key: "holder", label: "持卡人" },
    { key: "cvc", label: "安全码", secret: true },
  ],
  address: [
    { key: "name", label: "姓名" },
    { key: "phone", label: "电话" },
    { key: "line1", label: "地址" },
    { key: "line2", label: "地址第二行" },
    { key: "city", label: "城市" },
    { key: "region", label: "省 / 州" },
    { key: "postal", label: "邮编" },
    { key: "country", label: "国家或地区" },
  ],
  secret: [{ key: "value", label: "内容", secret: true }],
};

const longest = 2000;
const longestName = 80;

/** Why this can't be kept. What is too long is told, never cut. */
export function flawOf({ id, kind, label, site, values }: VaultInput): string | undefined {
  if (site && !isHost(siteOf(site))) return "网站要写网址，比如 shop.example";
  if (id === undefined && kind === "card" && !values.number?.trim()) return "卡号要填";
  if (label.trim().length > longestName) return `名字太长了，最多 ${longestName} 个字`;
  const field = fields[kind].find(({ key }) => (values[key]?.length ?? 0) > longest);
  return field && `${field.label}太长了，最多 ${longest.toLocaleString("en-US")} 个字`;
}

export function sourceOf(place: VaultPlace, host: Host): VaultSource {
  if (place === "mac")
    return {
      list: () => host.vaultList(),
      put: (draft) => host.vaultPut(draft),
      remove: (id) => host.vaultDelete(id),
      kinds: ["login", "card", "address", "secret"],
      note: "只存在这台电脑的钥匙串里，Bot 在它的浏览器里登录、付款、填地址时用。Bot 要用时会先问你。",
      empty: "内容只存在这台电脑的钥匙串里，不经过云端。Bot 填表时看不到内容。",
    };
  const path = (id: string) => `/session/vault/${encodeURIComponent(id)}` as const;
  let known: readonly VaultEntry[] | undefined;
  /** A new entry that nobody has confirmed, and what was there before it. */
  let unsure: { text: string; before?: readonly VaultEntry[] } | undefined;
  const list = async () => {
    const entries = many(readItem)(record(await host.session("/session/vault")).items);
    known = entries;
    return entries;
  };
  return {
    list,
    async put(draft) {
      const { id, kind, label } = draft;
      const site = siteOf(draft.site ?? "");
      const typed = Object.fromEntries(
        Object.entries(draft.values)
          .filter(([, value]) => value.trim())
          .map(([key, value]) => [key, key === "username" ? value.trim() : value]),
      );
      const body = { label, ...(site && { site }), values: typed };
      if (id !== undefined) return host.session(path(id), { method: "PATCH", body });
      const text = JSON.stringify(draft);
      const again = unsure?.text === text;
      const before = again ? unsure?.before : known;
      const arrived = async () =>
        (await list()).find(
          (one) =>
            one.kind === kind &&
            (!label.trim() || one.label === label.trim()) &&
            !before?.some(({ id }) => id === one.id),
        );
      unsure = { text, before };
      if (!(again && before && (await arrived()))) {
        const entry = { ...body, kind: kind === "address" ? "contact" : (kind as "login" | "card") } as const;
        const make = ({ session }: OnceOnly) => session("/session/vault", { method: "POST", body: entry });
        await makeOnce<unknown>({ host }, make, before && arrived);
      }
      unsure = undefined;
    },
    remove: (id) => host.session(path(id), { method: "DELETE" }),
    kinds: ["login", "card", "address"],
    keepsSite: true,
    note: "存在你的云电脑上，所有 Bot 在它们自己的浏览器里登录、结账、填地址时用。密码、卡号和安全码存进去后谁都看不到，Bot 也看不到，只能填进对应网站的页面。",
    empty:
      "所有 Bot 在自己的浏览器里登录、付款时用。存进去后密码和卡号不再显示，Bot 也看不到。API key 这类密钥由 Bot 在聊天里发卡片让你存。",
  };
}

const readEntry = shape({
  id: string,
  kind: (value): VaultKind => {
    const kind = value === "contact" ? "address" : string(value);
    return Object.hasOwn(fields, kind) ? (kind as VaultKind) : "secret";
  },
  label: string,
  createdAt: (value) => moment(value) ?? 0,
  site: given(string),
  usedAt: number,
});

function readItem(item: unknown): VaultEntry {
  const { summary, hint } = record(item);
  const shown = [string(summary), string(hint)].filter(Boolean).join(" · ");
  return { ...readEntry(item), ...(shown && { hint: shown }) };
}

/** Of a kind, and with these words in what is shown of them. */
export function matching(
  entries: readonly VaultEntry[],
  kind: VaultKind | "all",
  words: string,
): VaultEntry[] {
  const wanted = words.trim().toLowerCase();
  return entries.filter(
    (entry) =>
      (kind === "all" || entry.kind === kind) &&
      [entry.label, entry.site ?? "", entry.hint ?? ""].join(" ").toLowerCase().includes(wanted),
  );
}
