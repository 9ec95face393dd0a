import { useEffect, useRef } from "react";
import { record } from "../../../shared/read.ts";
import { hash } from "../../app/model/looks.ts";
import { ofGateway } from "../../app/surroundings/gateway.ts";
import { kept } from "../../app/surroundings/kept.ts";
import { keysOf, readJson, removeUnder } from "../../app/surroundings/surroundings.ts";

const prefix = "halvex.card.";
let any: boolean | undefined;
ofGateway(() => removeUnder(kept, prefix));

/** Former versions kept what was typed into a card under the words of the card itself: it comes along once. */
export function useFormer<T>(card: object, write: (words: T) => void, read: (raw: unknown) => T): void {
  const latest = useRef({ card, write, read });
  useEffect(() => {
    any ??= keysOf(kept).some((key) => key.startsWith(prefix));
    if (!any) return;
    const { card, write, read } = latest.current;
    const said = JSON.stringify(card);
    const key = `${prefix}${hash(said)}-${said.length}`;
    const { typed } = record(readJson(kept, key));
    kept.removeItem(key);
    if (typed !== undefined) write(read(typed));
  }, []);
}
