import { face } from "../../app/model/live.ts";
import { keyOf } from "../../app/model/session-keys.ts";
import { useStore } from "../../app/store/store.ts";
import { opened } from "../kit/opened.tsx";

const Watch = opened(async () => (await import("../watch/Watch.tsx")).Watch);

/** The browser of the Bot that the person watches. */
export function Watching() {
  const [{ watching, name, doing }, store] = useStore(({ watching, bots, live }) => {
    const turn = watching && live[keyOf(watching.id)];
    const shown = turn && face(turn, { now: Date.now() });
    return {
      watching,
      name: bots.find(({ id }) => id === watching?.id)?.name,
      doing: shown && (/^(status|step)$/.test(shown.kind) ? shown.text.replace(/^正在/, "") : ""),
    };
  });
  if (!watching) return null;
  const { id, teach } = watching;
  return (
    <Watch
      key={`${id} ${teach}`}
      name={name}
      doing={doing}
      tools={store}
      teach={teach}
      onTaught={(message) => store.send(id, message)}
      onClose={store.unwatch}
    />
  );
}
