/*
 * Turns a short table of rows into the published pages of the demo, with times counted back from
 * `now`. The test checks the gallery's page cards against the ids made here.
 */
import { cloudService } from "../../../../shared/defaults.ts";
import type { PublishedPage } from "../realm.ts";
import { hour, minute } from "./names.ts";

/** Where anybody can open a shared page. */
export const shareAddress = (id: string): string => `${cloudService}/s/${id.slice(-6)}/`;

/**
 * `changedBefore` is an age in milliseconds, not a point in time.
 */
type Row = [end: string, bot: string, title: string, sample: string, changedBefore: number, shared: boolean];

const rows: Row[] = [
  ["ab", "main", "三地上半年销售看板", "dashboard", 10 * minute, false],
  ["cd", "gallery", "哥哥妹妹的课表", "schedule", 9 * minute, true],
  ["ef", "gallery", "京都三日行程", "trip", 3 * hour, false],
  ["gh", "gallery", "三款扫地机器人对比", "compare", 24 * hour, false],
  ["ij", "gallery", "房贷每月要还多少", "calculator", 48 * hour, true],
  ["kl", "gallery", "搬家清单", "checklist", 72 * hour, false],
  ["mn", "gallery", "2026 年日本生成式 AI 市场速览", "report", 96 * hour, true],
  ["op", "gallery", "五十音闪卡", "flashcards", 120 * hour, false],
  ["qr", "gallery", "周末读书会 · 第 12 期", "event", 144 * hour, true],
];

/** The web pages that the Bots made and published. */
export const demoPages = (now: number): PublishedPage[] =>
  rows.map(([end, bot, title, sample, changedBefore, shared]) => {
    // Only the two letters at the end differ, so each row needs its own pair. The share address
    // keeps the last six characters: ab gives /s/0000ab/.
    const id = `demopage0000000000${end}`;
    // A page counts as created one hour before its last change. Spreading `false` adds nothing, so
    // an unshared page has no `shareUrl` key at all.
    return {
      id,
      bot,
      title,
      createdAt: now - changedBefore - hour,
      updatedAt: now - changedBefore,
      sample,
      shared,
      ...(shared && { shareUrl: shareAddress(id) }),
      bytes: 4000,
    };
  });
