import { useStore } from "../../app/store/store.ts";
import { opened } from "../kit/opened.tsx";

const Watch = opened(async () => (await import("../watch/Watch.tsx")).Watch);

/** The browser of the Bot that the person watches. */
export function Watching() {
  const [watching, store] = useStore(({ watching }) => watching);
  if (!watching) return null;
  const { id, teach } = watching;
  return <Watch key={`${id} ${teach}`} botId={id} teach={teach} onClose={store.unwatch} />;
}
