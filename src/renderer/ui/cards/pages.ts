import { useMemo } from "react";
import { type PublishedPage, readPage } from "../../../shared/cloud/bots.ts";
import { many, needing, record, text } from "../../../shared/read.ts";
import { dayText } from "../../../shared/times.ts";
import { wentUnheard } from "../../../shared/unheard.ts";
import { ofGateway } from "../../app/surroundings/gateway.ts";
import { fetchAnew, useRemote } from "../../app/surroundings/remote.ts";
import { open } from "../kit/outside.ts";
import { usePage, useReady } from "../kit/page.ts";
import type { Cloud } from "./cloud.ts";

export type Page = PublishedPage;

async function loadPages(host: Cloud): Promise<Page[]> {
  const { pages } = record(await host.session("/session/pages"));
  return many(needing(readPage, "id"))(pages);
}

export const shareHint = "生成一个任何人都能打开的链接，并拷贝下来";

/**
 * Gives a page an address that anybody can open, or takes that back; fails with the reason. Where no answer came it is
 * asked for again, which changes nothing that was done.
 */
export async function share(host: Cloud, id: string, on: boolean): Promise<Page> {
  const path = `/session/pages/${encodeURIComponent(id)}/share` as const;
  async function ask(again = true): Promise<unknown> {
    try {
      return await host.session(path, { method: "POST", body: { on } });
    } catch (error) {
      if (!wentUnheard(error)) throw error;
      if (again) return ask(false);
      throw new Error(`没等到回答，还不知道${on ? "分享" : "收回"}了没有，再点一次就清楚了`);
    }
  }
  const { page, reason } = record(await ask());
  if (!page) throw new Error(text(reason) || "没改成");
  return readPage(page);
}

const key = "pages";

/** The last load that was asked for because the known list would not do; all views share it. */
let forced: { at: number; pages: Promise<Page[]> } | undefined;
ofGateway(() => {
  forced = undefined;
});

/** A list that was begun after that time. */
function freshPages(host: Cloud, since: number): Promise<Page[]> {
  if (forced && forced.at >= since) return forced.pages;
  const mine = { at: Date.now(), pages: fetchAnew(key, () => loadPages(host)) };
  forced = mine;
  mine.pages.catch(() => {
    if (forced === mine) forced = undefined;
  });
  return mine.pages;
}

interface Pages {
  /** Absent until they are known, and while the gateway can't be asked. */
  pages?: readonly Page[];
  /** Why the last load failed, or empty. */
  problem: string;
  /** Takes over what has changed of a listed page. */
  put(page: Page): void;
  fresh(since: number): Promise<readonly Page[]>;
}

export function usePages(): Pages {
  const { host } = usePage();
  const { data, error, update } = useRemote<Page[]>(useReady() ? key : undefined, () => loadPages(host));
  return useMemo(
    () => ({
      pages: data,
      problem: error,
      put: (page) => update((pages = []) => pages.map((one) => (one.id === page.id ? page : one))),
      fresh: (since) => freshPages(host, since),
    }),
    [data, error, update, host],
  );
}

/** When a page's address ends; 0 where it doesn't. */
export const expiresAt = (url: string): number => Number(/\/p\/[a-z\d]+\/(\d+)\./.exec(url)?.[1] ?? 0) * 1000;

const soonMs = 10 * 60_000;

/** Opens a page, under a new address where the known one is about to end. */
export async function openPage({ id, url }: Page, fresh: Pages["fresh"]): Promise<void> {
  const ends = expiresAt(url);
  if (ends === 0 || ends - Date.now() >= soonMs) return open(url);
  const page = (await fresh(Date.now())).find((one) => one.id === id);
  if (!page) throw new Error("这个网页已经删了");
  open(page.url);
}

export function ageText(updatedAt: number, now = Date.now()): string {
  const minutes = Math.round((now - updatedAt) / 60_000);
  if (minutes < 1) return "刚刚更新";
  if (minutes < 60) return `${minutes} 分钟前更新`;
  if (minutes < 1440) return `${Math.round(minutes / 60)} 小时前更新`;
  return `${dayText(updatedAt)}更新`;
}
