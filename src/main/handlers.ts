/*
 * Builds the handlers that need only the connection, the desktop and the updates; most pass a
 * request on and return what comes back. Signing in spans three of them: signIn begins it and
 * opens the browser, reopen shows the same pending address again, and cancelSignIn ends it.
 */
import { randomUUID } from "node:crypto";
import type { Handlers } from "../shared/channels.ts";
import { looksLikeCode } from "../shared/setup.ts";
import type { Desktop } from "./desktop/desktop.ts";
import type { Connection } from "./link/connection.ts";
import { deviceName } from "./link/device.ts";
import { withShortNames } from "./link/names.ts";
import type { Updates } from "./update/updates.ts";

interface Shell {
  desktop: Desktop;
  connection: Connection;
  version: string;
  updates: Updates;
  /** Joins a gateway with a code that the person gave. */
  join(code: string): Promise<void>;
}

/** What the shell answers out of its connection and the desktop. */
export function shellHandlers({
  desktop,
  connection,
  version,
  updates,
  join,
}: Shell): Partial<Handlers> & Pick<Handlers, "call"> {
  const { link, signIn } = connection;
  // Made once with the handlers, so a page that sees another value in info knows that the shell
  // has started anew.
  const run = randomUUID();
  return {
    state: () => link.state,
    // The page gets its answer at once and doesn't wait for the joining to finish.
    pair: (code) => void join(code),
    peek: async () => {
      const text = (await desktop.clipboard.readText()).trim();
      // Other clipboard text stays here; the page hears only null.
      return looksLikeCode(text, Date.now()) ? text : null;
    },
    signIn: async (address, via) => {
      const begun = await signIn.begin(address, via);
      // Nothing was begun, so no browser opens.
      if (!begun) return null;
      link.note();
      await desktop.browse(begun.url);
      return begun;
    },
    reopen: async () => {
      if (signIn.pending) await desktop.browse(signIn.pending.url);
    },
    cancelSignIn: () => signIn.cancel(),
    copy: (text) => desktop.clipboard.writeText(text),
    reconnect: () => link.reconnect(),
    call: async (method, params = {}) => {
      const answer = await link.call(method, params);
      // Only the session list is reworked; other answers go through as they came.
      return method === "sessions.list" ? withShortNames(answer) : answer;
    },
    session: (path, init = {}) => link.request(path, init),
    relaunch: () => desktop.relaunch(),
    info: async () => ({
      version,
      platform: process.platform,
      shellVersion: desktop.version,
      packaged: desktop.packaged,
      device: await deviceName(),
      build: updates.updateState().build,
      run,
      ...(desktop.muted && { muted: true }),
    }),
  };
}
