import { use, useLayoutEffect, useRef, useState } from "react";
import type { Entry, Listing } from "../../../src/renderer/app/model/listings.ts";
import { HotelPage } from "../../../src/renderer/ui/cards/listing/HotelPage.tsx";
import { Sheet, SheetFrame } from "../../../src/renderer/ui/kit/Sheet.tsx";
import styles from "./Hotels.module.css";
import { Resting } from "./view.ts";

interface HotelsProps {
  listing: Listing;
  /** What to begin with. */
  first: Entry;
  onSend(text: string): void;
  onClose(): void;
}

/** The hotels of a listing card, over the chat. */
export function Hotels({ listing, first, onSend, onClose }: HotelsProps) {
  const live = use(Resting);
  const [{ entry, from }, go] = useState<{ entry: Entry; from?: Entry }>({ entry: first });
  const sheet = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another hotel begins at its top
  useLayoutEffect(() => {
    if (sheet.current) sheet.current.scrollTop = 0;
  }, [entry]);
  const back = () => (from === "all" ? go({ entry: from }) : onClose());
  return (
    <Sheet label="酒店" onClose={onClose} onEscape={back}>
      <SheetFrame width={860} className={styles.sheet} ref={sheet}>
        <HotelPage
          listing={listing}
          entry={entry}
          live={live}
          onBack={back}
          onPick={(next) => go({ entry: next, from: entry })}
          onSend={(text) => {
            // The answer comes in the chat below.
            onClose();
            onSend(text);
          }}
        />
      </SheetFrame>
    </Sheet>
  );
}
