import { availableParallelism } from "node:os";
import { defineConfig } from "vitest/config";
import { BaseSequencer, type TestSpecification } from "vitest/node";
import { findBrowser } from "./scripts/browser.mjs";

const browser = findBrowser();
if (browser) process.env.HALVEX_BROWSER = browser;

/** The longest, whatever their size: begun last, one of them would go on alone. */
const long = /(place|refresh|guest|phone|delivery|cards|viewers|screens)\.test\.ts$/;

class LongFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const rank = ({ moduleId }: TestSpecification) => (long.test(moduleId) ? 0 : 1);
    return (await super.sort(files)).sort((a, b) => rank(a) - rank(b));
  }
}

export default defineConfig({
  test: {
    globalSetup: "test/run.ts",
    sequence: { sequencer: LongFirst },
    projects: [
      {
        test: {
          name: "unit",
          setupFiles: "test/worker.ts",
          include: ["{src,dev,phone,scripts}/**/*.test.{ts,tsx}"],
          environment: "node",
          // A process for each file would spend a third of the time on loading the same modules.
          isolate: false,
          testTimeout: 240_000,
          expect: { poll: { timeout: 60_000 } },
        },
      },
      {
        test: {
          name: "whole",
          setupFiles: "test/worker.ts",
          include: ["test/**/*.test.ts"],
          environment: "node",
          // Each wait within has a limit of its own: `patience` of test/until.ts.
          testTimeout: 3_600_000,
          hookTimeout: 120_000,
          // One in some thousands meets a moment that no wait foresaw; scripts/check.mjs tells of it.
          retry: 1,
          chaiConfig: { truncateThreshold: 1000 },
          expect: { poll: { timeout: 180_000 } },
          // Each has a shell, a gateway and a browser, but waits for much of its time.
          maxWorkers: Number(process.env.SIDE) || Math.max(1, Math.floor(availableParallelism() * 0.75)),
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
});
