import { number, type Raw, record, records, string } from "../../../shared/read.ts";
import { base64 } from "../../app/model/attachments.ts";
import type { Desk } from "../desk.ts";

/** The browser of the demo's Bots: one page of a shop that can be watched, steered and taught on. */
interface DemoBrowser {
  request(params: Raw): Raw;
  watch(on: boolean): void;
}

interface Element {
  role: string;
  name: string;
  box: { x: number; y: number; width: number; height: number };
  value?: string;
}

const size = { width: 1280, height: 800 };
const shop = "https://shop.example";
const cities = ["东京", "大阪", "名古屋", "福冈"];

const element = (
  role: string,
  name: string,
  [x, y, width, height]: [number, number, number, number],
  value?: string,
): Element => ({ role, name, box: { x, y, width, height }, value });

const within = ({ box }: Element, x: number, y: number) =>
  x >= box.x && x <= box.x + box.width && y >= box.y && y <= box.y + box.height;

export function demoBrowser({ clock, flags, push }: Desk): DemoBrowser {
  const elements = [
    element("link", "订单", [40, 24, 60, 28]),
    element("link", "商品", [110, 24, 60, 28]),
    element("searchbox", "搜索订单", [40, 96, 420, 40], ""),
    element("combobox", "时间范围", [480, 96, 180, 40], "上周"),
    element("button", "导出 CSV", [1080, 96, 150, 40]),
  ];
  let url = `${shop}/orders`;
  let title = "订单 · 示例商店";
  let taken = false;
  let focus: Element | undefined;
  let cancel = () => {};

  async function show(): Promise<void> {
    const jpeg = base64(new Uint8Array(await paint(elements, focus)));
    push("watched", { type: "frame", jpeg, url, cssWidth: size.width, cssHeight: size.height });
  }

  function input({ kind, x, y, text, key }: Raw): void {
    if (kind === "clickCoords") {
      const [left, top] = [number(x) ?? -1, number(y) ?? -1];
      focus = elements.find((one) => one.role !== "link" && within(one, left, top));
      if (!within(elements[1]!, left, top)) return;
      url = `${shop}/products`;
      title = "商品 · 示例商店";
      push("watched", { type: "meta", url, title });
    } else if (focus?.value !== undefined) {
      if (kind === "insertText") focus.value += string(text);
      else if (key === "Backspace") focus.value = [...focus.value].slice(0, -1).join("");
    }
  }

  return {
    request({ method, path, body }) {
      switch (path) {
        case "/control":
          if (method === "POST" || method === "DELETE") taken = method === "POST";
          return { available: true, controlled: taken, byYou: taken };
        case "/tabs/open":
          url = string(record(body).url) || url;
          title = "示例商店";
          return { ok: true, targetId: "demo-tab" };
        case "/screenshot":
          return {
            imagePath: "/tmp/demo.jpg",
            annotations: elements.map(({ role, name, box }, index) => ({
              ref: `e${index + 1}`,
              number: index + 1,
              role,
              name,
              box,
            })),
          };
        case "/operator/input": {
          const inputs = records(record(body).inputs);
          for (const one of inputs) input(one);
          void show();
          return { ok: true, sent: inputs.length };
        }
        default:
          return { ok: true };
      }
    },

    watch(on) {
      cancel();
      if (!on) return;
      push("watched", { type: "phase", phase: "opening" });
      const state = flags.get("watchState");
      if (state === "loading") return;
      if (state === "fail") {
        const reason = "connect ETIMEDOUT 192.0.2.10:443";
        cancel = clock.after(900, () => push("watched", { type: "phase", phase: "ended", reason }));
        return;
      }
      if (state === "mine") taken = true;
      const goOn = () => {
        void show();
        cancel = clock.after(2000, goOn);
      };
      cancel = clock.after(700, () => {
        push("watched", { type: "meta", url, title, targetId: "demo-tab" });
        push("watched", { type: "phase", phase: "live" });
        goOn();
      });
    },
  };
}

async function paint(elements: Element[], focus?: Element): Promise<ArrayBuffer> {
  const canvas = new OffscreenCanvas(size.width, size.height);
  const pen = canvas.getContext("2d")!;
  const fill = (color: string, ...box: [number, number, number, number]) => {
    pen.fillStyle = color;
    pen.fillRect(...box);
  };
  const write = (text: string, x: number, y: number, color: string, font = "15px") => {
    pen.fillStyle = color;
    pen.font = `${font} system-ui, sans-serif`;
    pen.fillText(text, x, y);
  };
  fill("#f3f4f6", 0, 0, size.width, size.height);
  fill("#fff", 0, 0, size.width, 76);
  for (const one of elements) {
    const { role, name, value, box } = one;
    if (role === "link") {
      write(name, box.x + 8, box.y + 20, name === "订单" ? "#17181a" : "#8b8f98", "500 16px");
      continue;
    }
    pen.beginPath();
    pen.roundRect(box.x, box.y, box.width, box.height, 10);
    pen.fillStyle = role === "button" ? "#24262b" : "#fff";
    pen.fill();
    pen.lineWidth = one === focus ? 2 : 1;
    pen.strokeStyle = one === focus ? "#2f7cf6" : "#d5d7dc";
    pen.stroke();
    write(value || name, box.x + 14, box.y + 25, role === "button" ? "#fff" : value ? "#17181a" : "#9a9ea7");
  }
  for (let row = 0; row < 8; row++) {
    const top = 170 + 68 * row;
    const amount = (3200 + 410 * row).toLocaleString("en-US");
    fill("#fff", 40, top, 1200, 56);
    write(`#A10${42 + row}`, 64, top + 33, "#3c3f46", "14px");
    write(`${cities[row % 4]} · ¥${amount}`, 220, top + 33, "#70747d", "14px");
    write(row % 3 === 0 ? "待发货" : "已发货", 1100, top + 33, "#70747d", "14px");
  }
  return (await canvas.convertToBlob({ type: "image/jpeg", quality: 0.8 })).arrayBuffer();
}
