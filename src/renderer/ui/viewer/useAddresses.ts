import { useEffect, useRef, useState } from "react";
import { gatewayBack } from "../../app/surroundings/gateway.ts";
import { isUndrawable } from "../message/media.ts";
import type { MediaItem } from "../message/visuals.ts";
import { wrap } from "./zoom.ts";

/** What is known of an item: where its bytes are, or why they aren't shown. */
export interface Loaded {
  src?: string;
  problem?: string;
}

const kindName = ({ kind }: MediaItem): string => (kind === "video" ? "视频" : "图片");

/** What stands in the place of an item whose bytes this page can't show. */
export const undecoded = (item: MediaItem): string =>
  `${item.kind === "video" ? "这个视频" : "这张图片"}在这里显示不了，可以存下来看`;

/** Brings the item on the screen and those beside it, each once. The answer looks an item up, and notes a failure. */
export function useAddresses(items: readonly MediaItem[], index: number) {
  const [loaded, setLoaded] = useState<Readonly<Record<string, Loaded>>>({});
  const started = useRef(new Set<string>());
  const note = ({ key }: MediaItem, what: Loaded) =>
    setLoaded((before) => ({ ...before, [key]: { ...before[key], ...what } }));

  // biome-ignore lint/correctness/useExhaustiveDependencies: the same keys are the same items
  useEffect(() => {
    const ends = items.map((item) => item.hold?.());
    return () => {
      for (const end of ends) end?.();
    };
  }, [items.map(({ key }) => key).join("|")]);

  const [returns, setReturns] = useState(0);
  const missing = useRef(new Set<string>());
  useEffect(
    () =>
      gatewayBack.subscribe(() => {
        for (const key of missing.current) started.current.delete(key);
        missing.current.clear();
        setReturns((times) => times + 1);
      }),
    [],
  );

  // biome-ignore lint/correctness/useExhaustiveDependencies: what is asked for is noted, and asked for anew when the gateway is back
  useEffect(() => {
    for (const step of [0, 1, -1]) {
      const item = items[wrap(index + step, items.length)];
      if (!item?.load || started.current.has(item.key)) continue;
      started.current.add(item.key);
      item.load().then(
        (src) => note(item, { src, problem: undefined }),
        (error) => {
          if (item.src) return;
          const reason = (error instanceof Error && error.message) || "没取到";
          // Pictures are decoded as they come.
          const unread = isUndrawable(error);
          if (!unread) missing.current.add(item.key);
          note(item, { problem: unread ? undecoded(item) : `${kindName(item)}没取到：${reason}` });
        },
      );
    }
  }, [items, index, returns]);

  const of = (item: MediaItem): Loaded => ({ src: item.src, ...loaded[item.key] });
  return [of, note] as const;
}
