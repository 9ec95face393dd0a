// Runs every case of this folder, or those named: `npm run bench [model …]`. Prints figures; fails nothing.
import { readdirSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { ensureBrowser } from "../scripts/browser.mjs";
import { build, bundle } from "../scripts/build.mjs";
import { ensurePackages } from "../scripts/packages.mjs";
import { root, say } from "../scripts/run.mjs";

await ensurePackages();
const browser = await ensureBrowser();
if (browser) process.env.HALVEX_BROWSER = browser;
await build();

const wanted = process.argv.slice(2);
const names = readdirSync(join(root, "bench"))
  .filter((file) => file.endsWith(".ts"))
  .map((file) => file.slice(0, -3))
  .filter((name) => wanted.length === 0 || wanted.includes(name));

for (const name of names) {
  const file = `bench/${name}.js`;
  await bundle({ input: `bench/${name}.ts`, file });
  const { cases } = await import(pathToFileURL(join(root, ".build", file)).href);
  for (const one of cases) {
    say(`\n${name}: ${one.name}`);
    try {
      for (const [label, value] of Object.entries(await one.run())) {
        say(`  ${label.padEnd(56)} ${Number(value).toPrecision(4)}`);
      }
    } catch (error) {
      say(`  did not run: ${error instanceof Error ? error.message : error}`);
    }
  }
}
process.exit(0);
