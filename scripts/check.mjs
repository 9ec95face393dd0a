// Types, lint and tests, each whole, and one closing line that counts the tests.
import { mkdirSync, readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { ensureBrowser, missingBrowser } from "./browser.mjs";
import { build } from "./build.mjs";
import { ensurePackages } from "./packages.mjs";
import { give, root, run, say, tool } from "./run.mjs";

await ensurePackages();
const browser = await ensureBrowser();
if (!browser) give(missingBrowser);
process.env.HALVEX_BROWSER = browser;

const checks = {
  Types: () => run(process.execPath, [join(root, "scripts/types.mjs")]),
  Lint: () => tool("@biomejs/biome/bin/biome", ["check", "--error-on-warnings", "."]),
  Rooms: () => run(process.execPath, [join(root, "scripts/rooms.mjs")]),
  Build: () => build().then(() => 0),
};

async function test() {
  const report = join(root, ".build/tests.json");
  mkdirSync(join(root, ".build"), { recursive: true });
  rmSync(report, { force: true });
  const code = await tool("vitest/vitest.mjs", [
    "run",
    "--reporter=default",
    "--reporter=json",
    `--outputFile=${report}`,
    ...process.argv.slice(2),
  ]);
  try {
    const { numPassedTests, numFailedTests, numPendingTests, testResults } = JSON.parse(
      readFileSync(report, "utf8"),
    );
    for (const { status, fullName, failureMessages } of testResults.flatMap((file) => file.assertionResults))
      if (status === "passed" && failureMessages.length > 0)
        say(`Passed at its second try: ${fullName}\n${failureMessages.join("\n")}\n`);
    say(`${numPassedTests} passed, ${numFailedTests} failed, ${numPendingTests} skipped`);
    return numPassedTests === 0 ? 1 : code;
  } catch {
    return code || 1;
  }
}

say(`\n${Object.keys(checks).join(", ")}`);
const failed = await Promise.all(
  Object.entries(checks).map(async ([name, check]) => ((await check()) === 0 ? [] : [name])),
);
if (failed.flat().length > 0) give(`${failed.flat().join(", ")}: failed.`);
say("\nTests");
if ((await test()) !== 0) give("Tests: failed.");
