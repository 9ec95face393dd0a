/*
 * Shows the browser of the watched Bot, with what it is doing and its latest answer. `Watching`
 * picks the watched entry from the store and draws nothing without one; `Watched` derives the
 * texts from the live turn and hands the store's actions to `Watch`. A Bot may leave the list
 * while it is watched, so its record is optional from there on.
 */
import { useState } from "react";
import type { Bot } from "../../app/model/bots.ts";
import { face } from "../../app/model/live.ts";
import { keyOf } from "../../app/model/session-keys.ts";
import { useStore } from "../../app/store/store.ts";
import { asOf, useAnswer } from "../chat/Answer.tsx";
import { choose } from "../entry/choose.ts";
import { leave } from "../kit/layers.ts";
import { opened } from "../kit/opened.tsx";
import { WordsOf } from "../kit/words.ts";

const Watch = opened(async () => (await import("../watch/Watch.tsx")).Watch);

/** The browser of the Bot that the person watches. */
export function Watching() {
  const [{ watching, bot }] = useStore(({ watching, bots }) => ({
    watching,
    bot: bots.find(({ id }) => id === watching?.id),
  }));
  if (!watching) return null;
  const { id, teach } = watching;
  // Another Bot, or a change between teaching and watching, gives a new key and so a new
  // `Watched`, whose remembered `asked` is then read anew.
  return <Watched key={`${id} ${teach}`} id={id} bot={bot} teach={teach} />;
}

/** A Bot that is gone while somebody watches it has no name and says nothing. */
const nobody: Bot = { id: "", name: "", look: { shape: "hex", color: "slate" } };

function Watched({ id, bot, teach }: { id: string; bot?: Bot; teach: boolean }) {
  const [doing, store] = useStore(({ live }) => {
    const turn = live[keyOf(id)];
    const shown = turn && face(turn, { now: Date.now() });
    // Three results are possible: undefined without a live turn or face, the text for a status or
    // step, and an empty string for other kinds. The leading word is cut, so 正在打开网页 becomes 打开网页.
    // The empty string still counts as doing something below, where the test is against undefined.
    return shown && (/^(status|step)$/.test(shown.kind) ? shown.text.replace(/^正在/, "") : "");
  });
  // The initializer runs once per mount, so lines that arrive later do not change `asked`.
  const [asked] = useState(() => asOf(store.snapshot().lines[id]));
  const answer = useAnswer({
    bot: bot ?? nobody,
    // What it does stands above; here it speaks.
    asked: doing === undefined ? asked : undefined,
    onOpen: () =>
      leave(() => {
        // Watching ends before the chat is chosen, and both wait for `leave` to let them run.
        store.unwatch();
        choose(store, id);
      }),
  });
  return (
    <WordsOf value={id}>
      <Watch
        name={bot?.name}
        doing={doing}
        tools={store}
        teach={teach}
        onTaught={(message) => store.send(id, message)}
        onClose={store.unwatch}
        answer={answer}
      />
    </WordsOf>
  );
}
