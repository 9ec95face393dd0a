import { type Raw, string, texts, written } from "../../../shared/read.ts";
import { greet, makeBot } from "../chats/making.ts";
import { type Look, lookOf } from "../model/looks.ts";
import { keyOf } from "../model/session-keys.ts";
import type { Blueprint } from "../model/template.ts";
import type { Creation, Listing, Typing } from "./concerns.ts";
import type { Core } from "./core.ts";
import { applyBlueprint, parseBlueprint } from "./templates.ts";
import { type Note, undertake } from "./undertakings.ts";

type Maker = Core & Typing & Listing & Creation;

interface Wanted {
  name: string;
  look: Look;
  /** What it is to bring along. */
  template?: Blueprint;
}

interface Made {
  id: string;
  /** What could not be brought along, a sentence each. */
  problems: string[];
}

/** A Bot that is being made. */
interface Begun extends Wanted {
  /** It is there, and parts of what it brings may be. */
  id?: string;
  /** Tells what is made for it from all else. */
  mark: string;
}

async function bring(store: Maker, { id: there, mark, ...wanted }: Begun, note: Note): Promise<Made> {
  const { name, look, template } = wanted;
  if (there) await greet(store, there, name, true);
  const id = there ?? (await makeBot(store, name, look));
  note({ id });
  if (!template) return { id, problems: [] };
  let parts = 0;
  const uuid = () => `${mark}-${++parts}`;
  const again = there !== undefined;
  const problems = await applyBlueprint(store.host, id, keyOf(id), template, uuid, again);
  await store.loadProfile(id);
  return { id, problems };
}

export function makeNewBot(store: Maker, wanted: Wanted): Promise<Made> {
  const mark = store.uuid();
  const known = store.snapshot().bots.map(({ id }) => id);
  return undertake(store, "bot", { ...wanted, mark, known }, (note) =>
    bring(store, { ...wanted, mark }, note),
  );
}

/** Ends what another window has begun so. */
export async function goOnMaking(store: Maker, about: Raw, note: Note, late: boolean): Promise<void> {
  const [name, look, known] = [string(about.name), lookOf(about.look), texts(about.known)];
  if (!name || !look) return;
  await store.refresh();
  const isNew = (bot: { id: string; name: string }) => bot.name === name && !known.includes(bot.id);
  const id = written(about.id) ?? store.snapshot().bots.find(isNew)?.id;
  if (late) {
    if (id) store.fault(id, halfMade(name));
    return;
  }
  const template = about.template === undefined ? undefined : parseBlueprint(about.template);
  const made = await bring(store, { id, name, look, template, mark: string(about.mark) }, note);
  await store.refresh();
  if (made.problems.length > 0) store.fault(made.id, leftOut(name, made.problems));
}

const halfMade = (name: string): string =>
  `「${name}」上次没建完，可能少了它的说明或例行。可以在左边右键删掉它，再建一次。`;

const leftOut = (name: string, problems: readonly string[]): string =>
  `「${name}」装好了，有几样没带过来：${problems.join("；")}`;
