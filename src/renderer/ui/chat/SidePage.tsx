import { type KeyboardEvent, useEffect, useRef, useState } from "react";
import type { Bot } from "../../app/model/bots.ts";
import { homeOfLine, isUnsent } from "../../app/model/lines.ts";
import { useStore } from "../../app/store/store.ts";
import { composing } from "../kit/keyboard.ts";
import { opened } from "../kit/opened.tsx";
import { WordsOf } from "../kit/words.ts";
import { type Asked, asOf, useAnswer } from "./Answer.tsx";
import { turnTo } from "./jumps.ts";
import styles from "./List.module.css";
import { useView, useViewState } from "./view.ts";

const HotelPage = opened(async () => (await import("../cards/listing/HotelPage.tsx")).HotelPage, "beside");

/** The page that stands in place of the list, and the listing that it is of. */
export function useSidePage() {
  const view = useView();
  const page = useViewState("page");
  const [lines] = useStore(({ lines }) => page && lines[view.chat]);
  const line = lines?.find(({ id }) => id === page?.line);
  return page && line?.role === "card" && line.card.kind === "listing"
    ? { page, line, listing: line.card.listing }
    : undefined;
}

interface SidePageProps extends NonNullable<ReturnType<typeof useSidePage>> {
  bot: Bot;
  busy: boolean;
}

/** What a listing card opens in place of the list: one of its hotels, or all of them. */
export function SidePage({ bot, page, line, listing, busy }: SidePageProps) {
  const view = useView();
  const { entry, from } = page;
  const box = useFocus();
  const [asked, ask] = useState<Asked>(() => asOf(view.store.snapshot().lines[view.chat]));
  const answer = useAnswer({ bot, asked, onOpen: (line) => void turnTo(view, line) });
  // Whoever has ordered waits for a word on that.
  const [waits] = useStore(({ lines }) => lines[view.chat]?.findLast(({ role }) => role === "user"));
  const unsent = waits !== undefined && isUnsent(waits);
  const back = () =>
    view.set({ page: entry !== "all" && from === "all" ? { line: page.line, entry: from } : undefined });
  const onKeyDown = (event: KeyboardEvent) => {
    // What opens over the page hears its own.
    if (event.key !== "Escape" || composing(event) || !box.current?.contains(event.target as Element)) return;
    event.preventDefault();
    back();
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys of all that stands in it
    <div className={styles.page} ref={box} tabIndex={-1} onKeyDown={onKeyDown}>
      <WordsOf value={homeOfLine(view.chat, line)}>
        <HotelPage
          listing={listing}
          entry={entry}
          live={!busy && !unsent}
          stuck={unsent && waits.send?.state !== "sending"}
          onBack={back}
          onPick={(next) => view.set({ page: { line: page.line, entry: next, from: entry } })}
          onSend={(text) => {
            ask(asOf(view.store.snapshot().lines[view.chat]));
            return view.send(text, line);
          }}
        />
      </WordsOf>
      {answer && (
        <div className={styles.said} role="status">
          {answer}
        </div>
      )}
    </div>
  );
}

/** What was pressed is gone: the keyboard goes on in what stands here now, and in the end where it came from. */
function useFocus() {
  const box = useRef<HTMLDivElement>(null);
  const [opener] = useState(() => document.activeElement);
  useEffect(() => {
    const there = document.activeElement;
    if (there === document.body || !there?.checkVisibility({ visibilityProperty: true })) {
      box.current?.focus({ preventScroll: true });
    }
  });
  useEffect(
    () => () => {
      if (document.activeElement === document.body && opener instanceof HTMLElement) {
        opener.focus({ preventScroll: true });
      }
    },
    [opener],
  );
  return box;
}
