/*
 * Builds one realm, the state that all request methods and cloud routes share, and puts three
 * doors before it: request, cloud and file. The state starts from the seeds or from what an
 * earlier world returned from remember(), which goes back in as options.before. Whatever happens
 * later is set through realm.later, so close() can stop it all.
 */
import { wait } from "../../../shared/clock.ts";
import { botRoutes } from "./cloud/bots.ts";
import { computerRoutes } from "./cloud/computer.ts";
import { connectorRoutes } from "./cloud/connectors.ts";
import { pageRoutes } from "./cloud/pages.ts";
import { answerRoute } from "./cloud/routes.ts";
import { vaultRoutes } from "./cloud/vault.ts";
import type { World, WorldOptions } from "./contract.ts";
import { inboundFile } from "./media.ts";
import { botMethods } from "./methods/bots.ts";
import { branchMethods } from "./methods/branches.ts";
import { chatMethods } from "./methods/chat.ts";
import { configMethods } from "./methods/config.ts";
import { deviceMethods } from "./methods/devices.ts";
import { fileMethods, workspaceFile } from "./methods/files.ts";
import { memoryMethods } from "./methods/memory.ts";
import { permissionMethods } from "./methods/permissions.ts";
import { reactionMethods } from "./methods/reactions.ts";
import { routineMethods } from "./methods/routines.ts";
import { searchMethods } from "./methods/search.ts";
import { sessionMethods } from "./methods/sessions.ts";
import { skillMethods } from "./methods/skills.ts";
import { syncMethods } from "./methods/sync.ts";
import { uploadMethods } from "./methods/uploads.ts";
import { usageMethods } from "./methods/usage.ts";
import type { Memory, Methods, Params, Realm } from "./realm.ts";
import { seedConfig } from "./seeds/config.ts";
import { demoPages } from "./seeds/pages.ts";
import { seed } from "./seeds/seed.ts";
import { newSession, type Session } from "./sessions.ts";

/**
 * A looser view of the methods for a call by a name known only at run time; the params are not
 * checked against the method.
 */
type Named = Readonly<Record<string, (params: Params) => unknown>>;

const inboundPath = "/halvex/media/inbound/";

/** The simulated gateway, cloud service and device, fresh from its seeds. */
export function createWorld(options: WorldOptions): World {
  const { clock, latency = 0, scene = "chat", samplePage = (name) => `/demo-pages/${name}.html` } = options;
  const timers = new Set<() => void>();
  const memory = options.before ? revived(options.before) : newMemory(scene, clock.now());
  // For a revived world this is the start of the first one, not the present, so the pages are
  // seeded from the same moment as before.
  const { began } = memory;

  // The order of the spreads matters: options come first, so that the defaults for scene and
  // samplePage replace an undefined one.
  const realm: Realm = {
    ...options,
    scene,
    ...memory,
    samplePage,
    pages: demoPages(began),
    config: seedConfig,
    uuid: () => uuid(options.random),
    // Runs something after a while and returns a function that calls it off. A timer leaves the
    // set before its work runs, so the set holds only what is still to come. The clock must not
    // run the callback within after() itself, for `end` doesn't exist until after() has returned.
    later(ms, run) {
      const cancel = clock.after(ms, () => {
        timers.delete(end);
        run();
      });
      const end = () => {
        timers.delete(end);
        cancel();
      };
      timers.add(end);
      return end;
    },
  };

  const methods: Methods = {
    ...chatMethods(realm),
    ...sessionMethods(realm),
    ...branchMethods(realm),
    ...searchMethods(realm),
    ...reactionMethods(realm),
    ...syncMethods(realm),
    ...botMethods(realm),
    ...routineMethods(realm),
    ...skillMethods(realm),
    ...memoryMethods(),
    ...fileMethods(realm),
    ...uploadMethods(realm),
    ...usageMethods(realm),
    ...configMethods(realm),
    ...permissionMethods(),
    ...deviceMethods(realm),
  };

  const routes = {
    ...botRoutes(realm),
    ...computerRoutes(realm),
    ...pageRoutes(realm),
    ...connectorRoutes(realm),
    ...vaultRoutes(realm),
  };

  return {
    async request(name, params) {
      // Only own properties count, so inherited names such as "constructor" are unknown methods.
      // Being async, request rejects rather than throws, and it does so before any latency.
      const method = Object.hasOwn(methods, name) && (methods as Named)[name];
      if (!method) throw new Error(`unknown method: ${name}`);
      if (latency > 0) await wait(clock, latency);
      return method(params);
    },

    async cloud(path, init) {
      if (latency > 0) await wait(clock, latency);
      return answerRoute(routes, path, init);
    },

    // Tries the files people sent first, by their decoded name: "a%20b.png" becomes "a b.png". Any
    // other path, or a name not found there, goes on to the workspace.
    file: (path) =>
      (path.startsWith(inboundPath) &&
        inboundFile(realm, decodeURIComponent(path.slice(inboundPath.length)))) ||
      workspaceFile(path),

    // Reads from the realm, not from the memory it began with, as fields may have been replaced
    // since. Runs are left out, because their timers belong to this world. The session copies are
    // shallow and still share their maps with it.
    remember() {
      const { bots, sessions, inbound, marks, layout } = realm;
      const idle = [...sessions].map(([key, session]): [string, Session] => [key, { ...session, runs: [] }]);
      return { began, bots, sessions: new Map(idle), inbound, marks, layout };
    },

    close() {
      // Each call takes itself out of the set, hence the copy.
      for (const end of [...timers]) end();
    },
  };
}

/**
 * Both revisions begin at 0, so a first write of the layout has to name 0 as its base.
 */
const newMemory = (scene: string, began: number): Memory => ({
  began,
  ...seed(scene, began),
  inbound: new Map(),
  marks: { rev: 0, chats: new Map() },
  layout: { rev: 0, value: { pins: [], hidden: [], order: [], groups: [] } },
});

/** Clients may have been told of messages that nobody remembers: each transcript begins a new epoch. */
function revived(memory: Memory): Memory {
  // Makes new session objects, so the memory passed in keeps its epochs; 1 becomes 2 only in the
  // new world.
  const sessions = [...memory.sessions].map(([key, session]): [string, Session] => [
    key,
    newSession(key, session.updatedAt, { ...session, epoch: session.epoch + 1 }),
  ]);
  return { ...memory, sessions: new Map(sessions) };
}

/**
 * Each x becomes one hex digit: a draw of 0.618 gives 9, as 0.618 × 16 is 9.89. The fixed 4 and 8
 * mark version and variant.
 */
const uuid = (random: () => number): string =>
  "xxxxxxxx-xxxx-4xxx-8xxx-xxxxxxxxxxxx".replace(/x/g, () => Math.floor(random() * 16).toString(16));
