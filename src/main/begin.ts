import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { startDesktop } from "./desktop/start.ts";
import { faviconScheme } from "./favicon/scheme.ts";
import { dataFolder } from "./folders.ts";
import { readVariant } from "./variant.ts";

export const folder = fileURLToPath(new URL("../..", import.meta.url));
export const variant = readVariant(folder);

/**
 * What a development run is given. The finished application heeds none of it: another gateway or other pages could do
 * all that the person has allowed this one.
 */
const given: NodeJS.ProcessEnv = variant.bundleId ? {} : { ...process.env };
// A link that `npm start` was given comes by the environment, and goes on to no other program.
if (given.HALVEX_LINK) process.argv.push(given.HALVEX_LINK);
export const setupCode = given.HALVEX_JOIN;
delete process.env.HALVEX_LINK;
delete process.env.HALVEX_JOIN;

export const data = dataFolder(variant.brand);

export const desktop = await startDesktop({
  name: variant.brand,
  data,
  resources: join(folder, "resources"),
  pages: given.HALVEX_PAGES || join(folder, ".build/pages"),
  schemes: [faviconScheme],
});

/** False when the application runs already. */
export const first = await desktop.claim();
/** Only asked which gateway this person has joined. */
export const asked = process.argv.includes("--gateway");
