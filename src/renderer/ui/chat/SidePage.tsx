import { useStore } from "../../app/store/store.ts";
import { opened } from "../kit/opened.tsx";
import styles from "./List.module.css";
import { useView, useViewState } from "./view.ts";

const HotelPage = opened(async () => (await import("../cards/listing/HotelPage.tsx")).HotelPage, "beside");

/** What a listing card opens in place of the list: one of its hotels, or all of them. */
export function SidePage({ busy }: { busy: boolean }) {
  const view = useView();
  const page = useViewState("page");
  const [lines] = useStore(({ lines }) => page && lines[view.chat]);
  const line = lines?.find(({ id }) => id === page?.line);
  if (!page || line?.role !== "card" || line.card.kind !== "listing") return null;
  const { index, from } = page;
  const back = () =>
    view.set({ page: index >= 0 && from === -1 ? { line: page.line, index: -1 } : undefined });
  return (
    <div className={styles.page}>
      <HotelPage
        listing={line.card.listing}
        index={index}
        live={!busy}
        onBack={back}
        onPick={(next) => view.set({ page: { line: page.line, index: next, from: index } })}
        onSend={(text) => view.send(text, line)}
      />
    </div>
  );
}
