import { defineConfig } from "vitest/config";
import { findBrowser } from "./scripts/browser.mjs";

const browser = findBrowser();
if (browser) process.env.HALVEX_BROWSER = browser;

export default defineConfig({
  test: {
    projects: [
      {
        test: {
          name: "unit",
          include: ["{src,dev,phone,scripts}/**/*.test.{ts,tsx}"],
          environment: "node",
          testTimeout: 30_000,
          expect: { poll: { timeout: 10_000 } },
        },
      },
      {
        test: {
          name: "whole",
          include: ["test/**/*.test.ts"],
          environment: "node",
          testTimeout: 120_000,
          hookTimeout: 60_000,
          expect: { poll: { timeout: 20_000 } },
          fileParallelism: false,
        },
      },
    ],
  },
});
