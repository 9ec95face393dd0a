/** The maker of the models behind the cloud service; people never meet its name. */
const vendor = { word: "vendora", domain: "vendora.example" };

const { word } = vendor;
const domain = vendor.domain.replaceAll(".", "\\.");

const replacements: [RegExp, string][] = [
  [new RegExp(`https?://(?:[\\w-]+\\.)*${domain}(?![\\w-]|\\.\\w)[^\\s"'<>)]*`, "gi"), ""],
  [new RegExp(`\\b${word}-go/`, "gi"), ""],
  [new RegExp(`\\bx-${word}-session\\b`, "gi"), "session header"],
  [new RegExp(`\\b${word.toUpperCase()}_API_KEY\\b`, "g"), "MODEL_API_KEY"],
  [new RegExp(`\\b${word}[ _-]?(?:go|zen)\\b`, "gi"), "Halvex"],
  [new RegExp(`\\b${domain}\\b`, "gi"), "Halvex"],
];

const anywhere = new RegExp(word, "i");

export const namesVendor = (text: string): boolean => anywhere.test(text);

/** A text as people may read it: without the vendor's links and names. */
export const unvendor = (text: string): string =>
  namesVendor(text)
    ? replacements.reduce((rest, [pattern, instead]) => rest.replace(pattern, instead), text)
    : text;

/** A model's id without its provider. */
export const modelLabel = (id: string): string => id.replace(/^[^/]+\//, "");

const named =
  /((?:bearer|basic) |(?:token|secret|password|api_?key)["']?[=:] ?["']?)(?=\S*\d)[\w.~+/=-]{8,}/gi;
/** Names of files are as long, but made of words and dates. */
const isRandom = (run: string): boolean =>
  run.split(/[-_]/).some((part) => [/\w{12}/, /\d/, /[a-z]/, /[A-Z]/].every((sign) => sign.test(part)));

/** A text without what looks like a token or password: services repeat in their errors what they were sent. */
export const withoutKeys = (text: string): string =>
  text.replace(named, "$1…").replace(/[\w-]{30,}/g, (run) => (isRandom(run) ? "…" : run));

/** What a service says of its refusal; empty for a page that was meant for a browser. */
export const refusalIn = (body: string): string => (/^\s*</.test(body) || body.length > 500 ? "" : body);

/** What a guest on somebody else's cloud computer reads of what only its owner may do. */
export const ownersOnly = "你在这台云电脑上是成员，这件事要让主人来做";

/** At a gateway that was joined without an account. */
export const accountless = "这项功能要先登录云端账号";

/** What the cloud service's refusal means to the person. */
export function cloudRefusal(status: number, body: string): string {
  const text = refusalIn(body);
  if (status === 402) return reasonIn(text) || "这是付费功能";
  if (status === 403) return text.includes("member") ? ownersOnly : "没有权限";
  if (status === 404) return "云端还不支持这个操作";
  if (status === 410) return "这台设备已经被移除了";
  return text || `云端返回 ${status}`;
}

function reasonIn(text: string): string {
  try {
    const { reason } = JSON.parse(text) ?? {};
    return typeof reason === "string" ? reason : "";
  } catch {
    return "";
  }
}

/** What an error says, as people may read it. */
export function messageOf(error: unknown): string {
  const text = error instanceof Error ? error.message : String(error);
  // So a gateway refuses what a guest's scopes don't cover.
  return /\bmissing scope\b/.test(text) ? ownersOnly : withoutKeys(unvendor(text));
}
