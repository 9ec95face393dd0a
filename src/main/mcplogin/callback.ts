import { createServer, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import type { Clock } from "../../shared/clock.ts";

/** How long the person may take in the browser. */
const patience = 600_000;

interface ReturnPage {
  good: boolean;
  title: string;
  text: string;
}

/** The browser's return from a sign-in; the page that it gets says how the sign-in went on. */
export interface Callback {
  query: URLSearchParams;
  answer(page: ReturnPage): void;
}

interface Listener {
  /** Where the sign-in is to send the browser. */
  redirect: string;
  /** The browser with the right state; fails when none came for ten minutes. */
  returned: Promise<Callback>;
  close(): void;
}

/** Waits on this computer alone for a browser to come back from a sign-in. */
export async function listen(clock: Clock, state: string): Promise<Listener> {
  const server = createServer();
  let end = () => {};
  const returned = new Promise<Callback>((done, fail) => {
    end = clock.after(patience, () => fail(new Error("等了十分钟还没在浏览器里登录完")));
    let answer = (_: ReturnPage) => {};
    const outcome = new Promise<ReturnPage>((tell) => {
      answer = tell;
    });
    server.on("request", ({ url = "/" }, response) => {
      const { pathname, searchParams: query } = pathOf(url);
      if (pathname !== "/callback") {
        response.writeHead(404).end();
      } else if (query.get("state") !== state) {
        const text = "回到 Halvex Bot 再点一次连接。";
        reply(response, { good: false, title: "这个登录不是刚才发起的", text });
      } else {
        // A browser may ask again while the first answer is still being found.
        end();
        done({ query, answer });
        void outcome.then((page) => reply(response, page));
      }
    });
  });
  // The wait may end before anybody looks.
  returned.catch(() => {});
  await new Promise<void>((done, fail) => {
    server.once("error", fail);
    server.listen(0, "127.0.0.1", done);
  });
  const redirect = `http://127.0.0.1:${(server.address() as AddressInfo).port}/callback`;
  return {
    redirect,
    returned,
    close() {
      end();
      server.close();
      server.closeIdleConnections();
    },
  };
}

/** A request names its path in many ways; some are no addresses at all. */
function pathOf(url: string): Pick<URL, "pathname" | "searchParams"> {
  const [path = "", query = ""] = url.split(/\?(.*)/s);
  return { pathname: path, searchParams: new URLSearchParams(query) };
}

function reply(response: ServerResponse, page: ReturnPage): void {
  response.writeHead(page.good ? 200 : 400, {
    "content-type": "text/html; charset=utf-8",
    "cache-control": "no-store",
    connection: "close",
  });
  response.end(html(page));
}

const plain = (text: string): string => text.replace(/[&<>"']/g, (sign) => `&#${sign.charCodeAt(0)};`);

const html = ({ good, title, text }: ReturnPage): string => `<!doctype html>
<html lang="zh-CN"><meta charset="utf-8"><title>${plain(title)}</title>
<style>
:root{color-scheme:light dark}
body{display:grid;place-content:center;justify-items:center;min-height:100vh;margin:0;padding:24px;box-sizing:border-box;
font:15px/1.6 -apple-system,"PingFang SC","Noto Sans SC",sans-serif;text-align:center;
background:light-dark(#fff,#191919);color:light-dark(#1f1f1e,#ededec)}
i{font:600 48px/1 sans-serif;color:${good ? "light-dark(#2b8a57,#4cc38a)" : "light-dark(#c4272c,#ff7074)"}}
h1{margin:16px 0 4px;font-size:20px}p{max-width:420px;margin:0;color:light-dark(#676764,#a3a3a0)}
</style>
<i aria-hidden="true">${good ? "✓" : "!"}</i><h1>${plain(title)}</h1><p>${plain(text)}</p></html>
`;
