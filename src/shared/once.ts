import type { Route } from "./cloud.ts";
import type { Method } from "./methods.ts";

/** What makes another one each time that it is asked. Only `makeOnce` can name it, which looks before it asks again. */
const onceOnly = [
  "agents.create",
  "chat.inject",
  "cron.add",
  "cron.run",
  "POST /session/templates",
  "POST /session/vault",
  "POST /session/vault/grants",
] as const satisfies readonly (Method | Route)[];

export type OnceOnly = (typeof onceOnly)[number];

/** Whoever asks these knows better what has to be looked at before they are asked again. */
const minded: readonly Method[] = [
  "browser.request",
  "channels.pairing.approve",
  "channels.pairing.dismiss",
  "chat.send",
  "config.patch",
  "exec.approval.resolve",
  // The others may have other ids by then.
  "halvex.memory.forget",
  "halvex.upload.chunk",
  "halvex.upload.finish",
  "plugin.approval.request",
  "plugin.approval.resolve",
  "sessions.reset",
  "sessions.rewind",
  "skills.workshop.applyDraft",
  "skills.workshop.discardDraft",
];

const once = new Set<string>([...onceOnly, ...minded]);

/** Whether the gateway may be asked for this again, unseen, where the link broke before its answer came. */
export const mayAskTwice = (method: string): boolean => !once.has(method);

/** Of what is posted to the cloud service, this says how something is to be. */
const settles = /^\/session\/(?:plan|place|bots\/primary|pages\/[^/]+\/share)$/;

/** The same for the cloud service: what is posted there mostly makes or begins something. */
export const mayOrderTwice = (method: string, path: string): boolean =>
  method !== "POST" || settles.test(path);
