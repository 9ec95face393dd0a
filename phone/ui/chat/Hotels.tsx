import { use, useLayoutEffect, useRef, useState } from "react";
import type { Listing } from "../../../src/renderer/app/model/listings.ts";
import { HotelPage } from "../../../src/renderer/ui/cards/listing/HotelPage.tsx";
import { Sheet, SheetFrame } from "../../../src/renderer/ui/kit/Sheet.tsx";
import styles from "./Hotels.module.css";
import { Resting } from "./view.ts";

interface HotelsProps {
  listing: Listing;
  /** The hotel to begin with; -1 for all. */
  first: number;
  onSend(text: string): void;
  onClose(): void;
}

/** The hotels of a listing card, over the chat. */
export function Hotels({ listing, first, onSend, onClose }: HotelsProps) {
  const live = use(Resting);
  const [{ index, from }, go] = useState<{ index: number; from?: number }>({ index: first });
  const sheet = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another hotel begins at its top
  useLayoutEffect(() => {
    if (sheet.current) sheet.current.scrollTop = 0;
  }, [index]);
  const back = () => (from === -1 ? go({ index: -1 }) : onClose());
  return (
    <Sheet label="酒店" onClose={onClose} onEscape={back}>
      <SheetFrame width={860} className={styles.sheet} ref={sheet}>
        <HotelPage
          listing={listing}
          index={index}
          live={live}
          onBack={back}
          onPick={(next) => go({ index: next, from: index })}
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
