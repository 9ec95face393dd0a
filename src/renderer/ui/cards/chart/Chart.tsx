import { useEffect, useRef, useState } from "react";
import { IconButton } from "../../kit/Button.tsx";
import { usePage, usePhone } from "../../kit/page.ts";
import { Sheet, SheetFrame } from "../../kit/Sheet.tsx";
import type { CardProps } from "../card-place.ts";
import { Frame } from "../parts/Frame.tsx";
import { tableOf } from "./axis.ts";
import { ChartBody } from "./Body.tsx";
import styles from "./Chart.module.css";

const saidMs = 1400;

/** Numbers as a drawing; it can be copied, saved, read as a table and looked at larger. */
export function ChartCard({ card }: CardProps<"chart">) {
  const { host, preview } = usePage();
  const phone = usePhone();
  const frame = useRef<HTMLElement>(null);
  const [said, setSaid] = useState({ text: "" });
  const [large, setLarge] = useState(false);
  useEffect(() => {
    if (!said.text) return;
    const timer = setTimeout(() => setSaid({ text: "" }), saidMs);
    return () => clearTimeout(timer);
  }, [said]);

  const picture = async () => {
    const drawing = frame.current?.querySelector<SVGSVGElement>('svg[role="img"]');
    if (!drawing) throw new Error("没找到图");
    const { chartPng } = await import("./png.ts");
    return chartPng(drawing, card);
  };
  const say = async (work: () => Promise<string>, failure: string) =>
    setSaid({ text: await work().catch(() => failure) });
  const copy = () =>
    say(async () => {
      await host.copyImage(await picture());
      return "已复制图片";
    }, "没复制成");
  const save = () =>
    say(async () => {
      const name = card.title.replace(/[\\/:*?"<>|]+/g, "_") || "图表";
      return (await host.saveBytes(`${name}.png`, await picture())) === "saved" ? "已存好" : "";
    }, "没存成");

  return (
    <Frame label={card.title} className={styles.card} ref={frame}>
      <ChartBody card={card} />
      <div className={styles.tools} role="toolbar" aria-label="图表的操作">
        {!phone && (
          <>
            <IconButton name="copy" label="复制为图片" size={26} iconSize={14} onClick={copy} />
            <IconButton name="download" label="存成 PNG" size={26} iconSize={14} onClick={save} />
          </>
        )}
        {preview && (
          <IconButton
            name="receipt"
            label="看数据"
            size={26}
            iconSize={14}
            onClick={() => preview({ name: `${card.title || "图表"}的数据`, rows: tableOf(card) })}
          />
        )}
        <IconButton name="window" label="放大看" size={26} iconSize={14} onClick={() => setLarge(true)} />
        <span role="status">{said.text}</span>
      </div>
      {large && (
        <Sheet label={card.title} onClose={() => setLarge(false)}>
          <SheetFrame width={860} className={styles.large}>
            <IconButton name="close" label="关闭" size={30} onClick={() => setLarge(false)} />
            <Frame label={card.title} wide>
              <ChartBody card={card} wide />
            </Frame>
          </SheetFrame>
        </Sheet>
      )}
    </Frame>
  );
}
