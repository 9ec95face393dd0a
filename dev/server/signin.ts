import { createHash } from "node:crypto";
import { secret } from "./key-ring.ts";

/** The six digits that the application shows too, so that the person sees that both belong together. */
export function checkCode(challenge: string): string {
  const number = createHash("sha256").update(challenge).digest().readUInt32BE(0) % 1_000_000;
  return String(number).padStart(6, "0").replace(/^.../, "$& ");
}

const escapes: Record<string, string> = { "&": "&amp;", "<": "&lt;", ">": "&gt;", '"': "&quot;" };
const escaped = (text: string) => text.replace(/[&<>"]/g, (sign) => escapes[sign] ?? sign);

const page = (title: string, body: string) => `<!doctype html>
<html lang="zh-CN">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${title}</title>
<style>
  :root { color-scheme: light dark; font: 16px/1.6 system-ui, "PingFang SC", "Noto Sans CJK SC", sans-serif; }
  body { display: grid; place-items: center; min-height: 100vh; margin: 0; text-align: center; }
  main { max-width: 22em; padding: 2em; }
  h1 { font-size: 1.3em; }
  output { display: block; margin: 0.6em 0; font: 600 2.4em/1.2 ui-monospace, monospace; }
  button { padding: 0.6em 2em; border: 0; border-radius: 0.6em; background: #2563eb; color: #fff; font: inherit; }
</style>
<main>${body}</main>
</html>`;

/** Asks whether something may go on, and hands back what it was asked with. */
export const askPage = (title: string, asked: URLSearchParams): string =>
  page(
    "登录",
    `<h1>${escaped(title)}</h1>
<form method="post">${[...asked]
      .map(([name, value]) => `<input type="hidden" name="${escaped(name)}" value="${escaped(value)}">`)
      .join("")}
<button name="allow" value="1">允许</button> <button>拒绝</button></form>`,
  );

interface SignInPages {
  /** The page that shows the check code and asks. */
  ask(query: URLSearchParams): string;
  /** Where the browser goes after the person agreed, or null when nobody asked. */
  agree(form: URLSearchParams): string | null;
}

export function createSignIn(issueCode: () => string): SignInPages {
  /** One for each page that was shown, so that no other page can agree for the person. */
  const asked = new Map<string, string>();
  return {
    ask(query) {
      const challenge = query.get("challenge") ?? "";
      const device = query.get("device") || "这台电脑";
      if (query.get("from") !== "app" || !challenge)
        return page("连接", "<h1>请从 Halvex Bot 里打开这个页面</h1>");
      const ticket = secret();
      asked.set(ticket, challenge);
      return page(
        "连接 Halvex Bot",
        `<h1>连接「${escaped(device)}」？</h1>
<p>核对码要和 Halvex Bot 里显示的一样：</p>
<output>${checkCode(challenge)}</output>
<form method="post" action="/connect"><input type="hidden" name="ticket" value="${ticket}">
<button>连接</button></form>`,
      );
    },
    agree(form) {
      const ticket = form.get("ticket") ?? "";
      const challenge = asked.get(ticket);
      if (challenge === undefined) return null;
      asked.delete(ticket);
      return `halvexbot://connect?${new URLSearchParams({ code: issueCode(), challenge })}`;
    },
  };
}
