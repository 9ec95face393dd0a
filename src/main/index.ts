import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { systemClock } from "./clock.ts";
import { startDesktop } from "./desktop/start.ts";
import { dataFolder } from "./folders.ts";
import { handle } from "./handle.ts";
import { readVariant } from "./variant.ts";
import { hopper } from "./windows/dock.ts";
import { appIcons } from "./windows/icons.ts";
import { isAppLink, scheme } from "./windows/links.ts";
import { MainWindow } from "./windows/main.ts";
import { appMenu } from "./windows/menu.ts";
import { popOuts } from "./windows/popouts.ts";

const folder = fileURLToPath(new URL("../..", import.meta.url));
const variant = readVariant(folder);
const desktop = await startDesktop({
  name: variant.brand,
  data: dataFolder(variant.brand),
  resources: join(folder, "resources"),
  pages: process.env.HALVEX_PAGES || join(folder, ".build/pages"),
  schemes: ["halvex-favicon"],
});

const main = new MainWindow(desktop, systemClock);
const popOut = popOuts(desktop);
const hop = hopper(desktop, systemClock);
const iconOf = appIcons();

handle(desktop, {
  copy: (text) => desktop.clipboard.writeText(text),
  popOut,
  appIcon: iconOf,
});

if (await desktop.claim()) {
  if (!variant.demoBuild) desktop.takeLinks(scheme);
  desktop.on("again", (args) => {
    main.focus();
    const link = args.find(isAppLink);
    if (link) main.reveal(link);
  });
  desktop.on("activate", () => {
    hop();
    if (!main.window) main.open();
  });
  desktop.on("allClosed", () => {
    if (process.platform !== "darwin") desktop.quit();
  });
  void desktop.ready.then(() => {
    desktop.setMenu(appMenu(variant.brand, { reveal: (link) => main.reveal(link) }));
    main.open();
  });
} else desktop.quit();
