import type { Page } from "playwright-core";
import { expect } from "vitest";
import { ownersOnly } from "../src/shared/scrub.ts";
import { pressAll } from "./press-all.ts";

/** What one may do with an app, and where Bots may live, the service alone knows: it refuses, and the page says so. */
const toldInWords = /connectors|mcp|halvex\.tools\.set|session\/(host|place)/;
/** Without it the Bot asks once more before it sends. */
const needless = "halvex.draft.approve";

const isSeen = (page: Page): Promise<boolean> =>
  page
    .getByText(ownersOnly)
    .first()
    .waitFor()
    .then(
      () => true,
      () => false,
    );

/** Lets a guest press all that they are offered; `refused` grows by what the practice gateway and cloud refuse them. */
export function guestVisits(page: Page, refused: string[]) {
  const used: string[] = [];
  const told = new Set<string>();
  const faults: string[] = [];
  return {
    visit: (place: string, open: () => Promise<unknown>) =>
      pressAll(page, {
        place,
        open,
        used,
        except:
          /› (关闭|退出登录|断开(连接|这台设备)|新窗口|从侧边栏隐藏|打开( .* 的聊天)?)$|回应 [^👍›]|^(main|.* › Bot) › (知夏|阿衡|小满|卡片一览)$/u,
        async onUsed(name) {
          for (const what of refused.splice(0)) {
            if (what === needless) continue;
            if (toldInWords.test(what) && (await isSeen(page))) told.add(what);
            else faults.push(`${name}: ${what}`);
          }
        },
      }),
    /** Nothing was refused but for what is told, and that was. */
    check(...expected: string[]) {
      expect(faults).toEqual([]);
      expect([...told]).toEqual(expect.arrayContaining(expected));
    },
  };
}
