import type { TrayItem } from "../../shared/records.ts";
import type { Bitmap, Desktop, MenuItem, Tray } from "../desktop/desktop.ts";

const most = 30;

const pattern = `
................
.....######.....
...##########...
..############..
.##############.
.##############.
.##..........##.
.##..##..##..##.
.##..........##.
.##############.
.##############.
..############..
...##########...
....########....
................
................`;

/** Draws each cell of the pattern as two by two pixels. */
function picture(): Bitmap {
  const rows = pattern.trim().split("\n");
  const size = rows.length * 2;
  const pixels = new Uint8Array(size * size * 4);
  for (let y = 0; y < size; y++)
    for (let x = 0; x < size; x++) if (rows[y >> 1]?.[x >> 1] === "#") pixels[(y * size + x) * 4 + 3] = 255;
  return { width: size, height: size, pixels, scale: 2, template: true };
}

/** The Bots that wait for the person or have something new, as a page reports them. */
function readReport(report: unknown): TrayItem[] {
  if (!Array.isArray(report)) return [];
  const text = (value: unknown) => (typeof value === "string" && value ? value : undefined);
  return report.slice(0, most).flatMap((entry) => {
    const { id, name, unread, waiting, preview } = Object(entry);
    if (!text(id)) return [];
    const count = Number.isSafeInteger(unread) && unread > 0 ? unread : 0;
    return [{ id, name: text(name) ?? id, unread: count, waiting: text(waiting), preview: text(preview) }];
  });
}

/** Keys as a Mac's menus write them. */
const symbols = (keys: string) =>
  keys
    .replace("Alt", "⌥")
    .replace("CommandOrControl", "⌘")
    .replace("Command", "⌘")
    .replace("Shift", "⇧")
    .replace("Control", "⌃")
    .replaceAll("+", "");

interface TrayActions {
  showQuick(): void;
  /** The keys that bring quick chat up; null while there are none. */
  keys(): string | null;
  focus(): void;
  openBot(id: string): void;
  quit(): void;
}

function trayMenu(items: TrayItem[], actions: TrayActions): MenuItem[] {
  const row = ({ id, name, unread, waiting, preview }: TrayItem): MenuItem => ({
    label: name,
    note: waiting ? `等你：${waiting}` : `${unread} 条新消息`,
    tooltip: preview,
    run: () => actions.openBot(id),
  });
  const group = (heading: string, members: TrayItem[]): MenuItem[] =>
    members.length > 0 ? [{ label: heading, enabled: false }, ...members.map(row)] : [];
  const rows = [
    ...group(
      "等你回复",
      items.filter((item) => item.waiting),
    ),
    ...group(
      "有新消息",
      items.filter((item) => !item.waiting && item.unread > 0),
    ),
  ];
  const keys = actions.keys();
  return [
    { label: keys ? `快速对话（${symbols(keys)}）` : "快速对话", run: actions.showQuick },
    "separator",
    ...(rows.length > 0 ? rows : [{ label: "没有新消息", enabled: false }]),
    "separator",
    { label: "打开 Halvex Bot", run: actions.focus },
    { label: "退出", run: actions.quit },
  ];
}

/** The item in the menu bar, and the count on the dock icon that goes with it. */
export class TrayIcon {
  #desktop: Pick<Desktop, "addTray" | "dock">;
  #actions: TrayActions;
  #tray: Tray | null = null;
  #items: TrayItem[] = [];

  constructor(desktop: Pick<Desktop, "addTray" | "dock">, actions: TrayActions) {
    this.#desktop = desktop;
    this.#actions = actions;
  }

  show(on: boolean): void {
    if (on && !this.#tray) {
      const tray = this.#desktop.addTray(picture(), () => tray.popUp(trayMenu(this.#items, this.#actions)));
      this.#tray = tray;
      this.#paint();
    }
    if (!on && this.#tray) {
      this.#tray.remove();
      this.#tray = null;
      this.#desktop.dock?.setBadge(""); // nothing would keep it true
    }
  }

  report(items: unknown): void {
    this.#items = readReport(items);
    this.#paint();
  }

  #paint(): void {
    if (!this.#tray) return;
    const count = this.#items.filter((item) => item.waiting || item.unread > 0).length;
    const text = count > 0 ? `${count}` : "";
    this.#tray.setTitle(text);
    this.#tray.setTooltip(count > 0 ? `Halvex Bot · ${count} 个对话有新消息` : "Halvex Bot");
    this.#desktop.dock?.setBadge(text);
  }
}
