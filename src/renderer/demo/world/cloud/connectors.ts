/*
 * Serves the connector routes from one list of connections held in a closure. The list is
 * replaced, not edited in place, so the seeds and lists handed out earlier stay as they were.
 * Sign-in, token and adoption requests store their connection through keep, which adds it or
 * renews the one with the same id. The MCP listing is built anew for each request from that list
 * and the servers in the realm's config, so a change to either shows there without further work.
 */
import { cloudService } from "../../../../shared/defaults.ts";
import { record, worded } from "../../../../shared/read.ts";
import type { Realm } from "../realm.ts";
import { type Connection, catalog, connected } from "../seeds/connectors.ts";
import { Refusal, type Routes } from "./routes.ts";

const connectorNames = new Map(catalog.map(({ id, name }) => [id, name]));

export function connectorRoutes(realm: Realm): Routes {
  let connections: Connection[] = connected;

  const connectionOf = (id: string): Connection => {
    const connection = connections.find((one) => one.id === id);
    if (!connection) throw new Refusal(404, "这个连接已经断开了");
    return connection;
  };

  type Kept = Omit<Connection, "name" | "state" | "checkedAt"> & { name?: string };

  // Adds a connection or renews the one with the same id, as connected, or as an error when there
  // is a reason.
  function keep({ reason, ...more }: Kept): void {
    // The old reason is taken out so that a renewal that succeeds doesn't carry the earlier fault.
    // The other old fields are spread after the new ones below and win, which keeps a person's
    // label and the first account.
    const { reason: _, ...before } = connections.find((one) => one.id === more.id) ?? {};
    // The catalog's name comes first, then the one passed in, then the bare app id.
    const name = connectorNames.get(more.app) ?? more.name ?? more.app;
    const next: Connection = {
      ...more,
      ...before,
      name,
      ...(reason ? { state: "error", reason } : { state: "connected" }),
      checkedAt: realm.clock.now(),
    };
    const known = connections.some(({ id }) => id === next.id);
    connections = known
      ? connections.map((one) => (one.id === next.id ? next : one))
      : [...connections, next];
  }

  /** The place of the account that is asked for, or of one more. */
  function placeOf(asked: string, another: boolean): Pick<Connection, "id" | "app" | "slot"> {
    // An id such as "mail-3" belongs to the app "mail"; a suffix outside 2 to 5 counts as part of
    // the app's own name.
    const app = asked.replace(/-[2-5]$/, "");
    // For a connection that exists already, its stored slot wins over this 1 in keep.
    if (!another) return { id: asked, app, slot: 1 };
    let slot = 2;
    // The first account has no number in its id, so the search begins at 2: with "mail" and
    // "mail-2" there, the next is "mail-3".
    while (connections.some((one) => one.id === `${app}-${slot}`)) slot += 1;
    return { id: `${app}-${slot}`, app, slot };
  }

  return {
    "GET /session/connectors": () => ({ secrets: true, catalog, connections }),

    /** The person signs in elsewhere; the connection shows up some seconds later. */
    "POST /session/connectors/:id/start"({ id: asked, body }) {
      const another = body.another === true;
      // Settled before the timer starts, so the id in the answer is the one under which the
      // connection appears later.
      const place = placeOf(asked, another);
      const account = another ? "linxia-studio" : "linxia@mail.example";
      realm.later(3000, () => keep({ ...place, account, kind: "oauth" }));
      return { url: realm.samplePage("signedin"), id: place.id };
    },

    /** A token that is the name of a fault, such as "expired", has it. */
    "POST /session/connectors/:id"({ id, body }) {
      // Ids that begin with "secret-" add no connection; they only answer with the name of an
      // environment variable.
      const secret = /^secret-(.+)$/.exec(id)?.[1];
      if (!secret) {
        const [, reason] =
          /^(rejected|insufficient|expired|revoked)$/.exec(worded(record(body.values).token)) ?? [];
        keep({ ...placeOf(id, body.another === true), account: "demo", reason });
        return reason
          ? { state: "error", reason }
          : { state: "connected", account: "demo", restarting: true };
      }
      // Each run of other characters becomes one underscore: "secret-my--key" gives
      // "CONNECTOR_MY_KEY".
      const env = `CONNECTOR_${secret.toUpperCase().replace(/[^A-Z\d]+/g, "_")}`;
      return { id, state: "connected", env, restarting: !id.includes("-halvex-") };
    },

    /** The application has signed in at a server of the person's own, and hands its tokens over. */
    "POST /session/connectors/:id/adopt"({ id, body }) {
      if (!worded(record(body.tokens).access_token)) throw new Refusal(400, "没有令牌");
      const account = "linxia@tools.example";
      keep({ id, app: id, slot: 1, account, name: worded(body.name), url: worded(body.url) });
      return { tools: 4, account };
    },

    "PATCH /session/connectors/:id"({ id, body }) {
      // The old label is dropped first, so sending a blank one removes it instead of keeping it.
      const { label: _, ...rest } = connectionOf(id);
      const label = worded(body.label).trim();
      const next = { ...rest, ...(label && { label }) };
      connections = connections.map((one) => (one.id === id ? next : one));
      return next;
    },

    "DELETE /session/connectors/:id"({ id }) {
      connections = connections.filter((one) => one.id !== id);
      return { ok: true, revoked: true };
    },

    "GET /session/mcp": () => [
      { id: "tasks", name: "tasks", state: "ready", transport: "stdio", toolCount: 3 },
      { id: "review", name: "review", state: "ready", transport: "stdio", toolCount: 2 },
      ...connections.map(({ id, name }) => ({
        id,
        name,
        state: "ready",
        transport: "streamable-http",
        url: `${cloudService}/session/connectors/mcp/${id}`,
        toolCount: 4,
      })),
      ...Object.entries(record(record(realm.config.mcp).servers)).map(([id, server]) => {
        // A server without an enabled field counts as ready; only an explicit false disables it.
        const { url, enabled } = record(server);
        return {
          id,
          name: id,
          state: enabled === false ? "disabled" : "ready",
          transport: url ? "streamable-http" : "stdio",
          ...(typeof url === "string" && { url }),
        };
      }),
    ],
  };
}
