/*
 * Shows the watched screen while the store's `watching` is set, and nothing otherwise. The same
 * store serves the screen as its tools, takes the taught message and ends the watching.
 */
import { keyOf } from "../../../src/renderer/app/model/session-keys.ts";
import { opened } from "../../../src/renderer/ui/kit/opened.tsx";
import { WordsOf } from "../../../src/renderer/ui/kit/words.ts";
import { doing } from "../../model/turn.ts";
import { useStore } from "../../store/store.ts";

const Watch = opened(async () => (await import("../../../src/renderer/ui/watch/Watch.tsx")).Watch);

/** A Bot's screen, while the person looks at it or shows the Bot how something is done. */
export function Watching() {
  const [{ watching, name, work }, store] = useStore(({ watching, bots, live }) => {
    // The work is cut to fit into a sentence: "在写代码…" becomes "写代码".
    const turn = watching && live[keyOf(watching.id)];
    return {
      watching,
      name: bots.find(({ id }) => id === watching?.id)?.name,
      work: turn && doing(turn).replace(/^在|…$/g, ""),
    };
  });
  // `teach` is part of the key, so going from looking to showing starts with fresh state.
  return (
    watching && (
      <WordsOf value={watching.id}>
        <Watch
          key={`${watching.id} ${watching.teach}`}
          name={name}
          doing={work}
          tools={store}
          teach={watching.teach}
          onTaught={(message) => store.send(watching.id, message)}
          onClose={store.unwatch}
        />
      </WordsOf>
    )
  );
}
