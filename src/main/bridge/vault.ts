import { Failure } from "../../shared/calls.ts";
import { isRecord, list, type Raw, record, records, string, webAddress } from "../../shared/read.ts";
import type { Decision, VaultItem, VaultKind } from "../../shared/records.ts";
import { isSecretField, mayTakeCard } from "../../shared/secret-field.ts";
import { host, isHost } from "../../shared/site.ts";
import type { Desktop } from "../desktop/desktop.ts";
import { fieldsOf, type Secrets } from "../secrets/secrets.ts";
import { registrable } from "../secrets/site.ts";

export interface VaultTools {
  secrets: Secrets;
  desktop: Pick<Desktop, "touchId">;
  /** Asks the gateway, which knows the Bot's browser. */
  call(method: string, params: Record<string, unknown>): Promise<unknown>;
}

const actions = ["list", "save", "fill"];

/** The parameters with an action that the vault knows. */
export function vaultParams(params: Raw): Raw {
  const action = string(params.action) || "fill";
  if (!actions.includes(action)) throw new Failure("INVALID_INPUT", "action 只能是 list、save 或 fill");
  // What is kept for no site could be filled in anywhere.
  if (action === "save" && !isHost(host(string(params.site))))
    throw new Failure("INVALID_INPUT", "site 要填网址");
  return { ...params, action };
}

const kindOf = (kind: unknown): VaultKind | undefined => (string(kind) || undefined) as VaultKind | undefined;

const noEntry = (message: string) => new Failure("no_entry", message);

/** What a card about the vault shows beside its words. */
export function vaultQuestion(
  { secrets }: Pick<VaultTools, "secrets">,
  { action, site, kind, hint }: Raw,
): { candidates?: { id: string; label: string; hint: string }[]; form?: { site: string } } {
  if (action === "save") return { form: { site: host(string(site)) } };
  if (action !== "fill") return {};
  const entries = secrets.candidates(string(site), kindOf(kind), string(hint));
  if (entries.length === 0) throw noEntry("保险库里没有这个网站的条目，请用户先存一个");
  return { candidates: entries.map(({ id, label, hint }) => ({ id, label, hint })) };
}

/** Keeps the login that the person has typed into a card, as long as the card still holds it. */
export function keepLogin(
  { secrets }: Pick<VaultTools, "secrets">,
  site: string,
  { values }: Decision,
): void {
  const { label, username, password } = record(values);
  if (!string(password)) return;
  secrets.vaultPut({
    kind: "login",
    label: string(label) || site,
    site,
    values: { username: string(username), password: string(password) },
  });
}

function saved({ site }: Raw, values: Decision["values"]) {
  if (!string(record(values).password)) throw new Failure("denied", "用户没有填");
  return { saved: true, site: host(string(site)) };
}

function chosen(entries: readonly VaultItem[], choice: string | undefined): VaultItem {
  if (choice !== undefined) {
    const entry = entries.find(({ id }) => id === choice);
    if (!entry) throw noEntry("这一条不见了");
    return entry;
  }
  const [only] = entries;
  if (!only) throw noEntry("这一条不见了");
  if (entries.length > 1) throw new Failure("ambiguous", "有好几条，用户没有选");
  return only;
}

async function askBrowser({ call }: VaultTools, request: Raw): Promise<unknown> {
  const answer = await call("browser.request", request);
  return isRecord(answer) && answer.body !== undefined ? answer.body : answer;
}

/** The tab to fill, as long as it shows a page of that site. */
async function suitingTab(tools: VaultTools, targetId: string, allowed: string): Promise<string> {
  const reply = await askBrowser(tools, { method: "GET", path: "/tabs", timeoutMs: 15_000 });
  const tabs = records(isRecord(reply) ? list(reply.tabs) : list(reply));
  const fits = targetId ? tabs.filter((tab) => tab.targetId === targetId || tab.id === targetId) : tabs;
  const [tab] = fits;
  const url = string(tab?.url);
  if (!tab || !url || (!targetId && fits.length > 1))
    throw new Failure("mismatch", "找不到要填的那个标签页，带上 targetId");
  const page = host(url);
  // A file, too, may have the site's name in its address.
  if (!allowed || !webAddress(url, url.length) || registrable(page) !== registrable(allowed))
    throw new Failure("mismatch", `当前页面是 ${page}，和保险库里的 ${allowed || "这一条"} 不是同一个网站`);
  return string(tab.targetId) || string(tab.id);
}

/** What nobody may read, by the kind of entry. */
const hidden: Readonly<Record<VaultKind, readonly string[]>> = {
  login: ["password"],
  card: ["number", "cvc"],
  address: [],
  secret: ["value"],
};

/** In any other field the Bot could read it, or send it to somebody. */
async function checkFields(tools: VaultTools, tab: string, kind: VaultKind, refs: Raw): Promise<void> {
  const body = { labels: true, type: "jpeg", targetId: tab };
  const request = { method: "POST", path: "/screenshot", body, timeoutMs: 15_000 };
  const parts = records(record(await askBrowser(tools, request)).annotations);
  for (const name of hidden[kind].filter((name) => string(refs[name]))) {
    const part = parts.find(({ ref }) => ref === refs[name]);
    const field = part && { role: string(part.role), name: string(part.name) };
    // The fields for a card often lie in a frame of whoever takes the payment, of which the browser doesn't tell.
    if (kind === "card" ? !field || mayTakeCard(field) : field && isSecretField(field)) continue;
    const what = kind === "login" ? "密码框" : kind === "card" ? "填卡号或安全码的框" : "填密钥的框";
    throw new Failure(
      "no_field",
      `refs.${name} 指的不是看得见的${what}，所以没有填。\n下一步：重新看一下页面，用${what}的 ref 再调；页面上认不出来，就请用户接管浏览器自己填`,
    );
  }
}

async function fill(tools: VaultTools, params: Raw, choice: string | undefined, checkTime: () => void) {
  const { secrets, desktop } = tools;
  const { kind, hint, target, targetId, refs } = params;
  const site = string(params.site);
  const entry = chosen(secrets.candidates(site, kindOf(kind), string(hint)), choice);
  if (desktop.touchId && !(await desktop.touchId(`填入「${entry.label}」`)))
    throw new Failure("locked", "没有通过 Touch ID");
  checkTime();
  if (target !== "cloud")
    throw new Failure(
      "no_field",
      "这台电脑上的填表还没接上，请改用 target: cloud 填进你自己浏览器里的输入框",
    );

  // What belongs to no site of its own goes to the one that the person read on the card, and to no other.
  const allowed = entry.site || host(site);
  const tab = await suitingTab(tools, string(targetId), allowed);
  if (hidden[entry.kind].some((name) => string(record(refs)[name]))) {
    await checkFields(tools, tab, entry.kind, record(refs));
    // Another page may have come into the tab meanwhile.
    await suitingTab(tools, tab, allowed);
  }

  const opened = secrets.reveal(entry.id);
  if (!opened) throw noEntry("这一条不见了");
  const known = fieldsOf[opened.item.kind];
  const fields = Object.entries(record(refs)).flatMap(([field, ref]) => {
    const value = known.includes(field) ? opened.values[field] : "";
    return string(ref) && value ? [{ ref: string(ref), type: "text", value }] : [];
  });
  if (fields.length === 0) throw new Failure("no_field", "refs 里没有能填的框");
  const body = { kind: "fill", fields, targetId: tab };
  const request = { method: "POST", path: "/act", body, timeoutMs: 20_000 };
  const { error } = record(await askBrowser(tools, request).catch((error: unknown) => ({ error })));
  // In its own words the browser may repeat what it was to fill in.
  if (error)
    throw new Failure(string(record(error).code) || "UNAVAILABLE", "浏览器没有填进去，重新看一下页面再试");
  return { filled: true, fields: fields.length };
}

/** Lists, saves or fills in what the person keeps here. No value ever reaches the Bot. */
export async function useVault(
  tools: VaultTools,
  params: Raw,
  { choice, values }: Partial<Decision>,
  /** Ends a call for whose answer the Bot no longer waits. */
  checkTime: () => void,
): Promise<unknown> {
  if (params.action === "save") return saved(params, values);
  if (params.action === "fill") return fill(tools, params, choice, checkTime);
  const entries = tools.secrets.candidates(host(string(params.site)), kindOf(params.kind));
  return {
    entries: entries.map(({ label, kind, site, hint }) => ({
      label,
      kind,
      ...(site && { site }),
      // An address is told by its street and number, which no Bot is to see.
      hint: kind === "address" ? "" : hint,
    })),
  };
}
