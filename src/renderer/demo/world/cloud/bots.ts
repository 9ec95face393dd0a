/*
 * Answers the cloud's routes about Bots from memory. Bots and layout belong to the realm and are
 * shared with the rest of the world, while the primary Bot, published templates and open proposals
 * live in this closure and start anew with each world.
 */
import { cloudService } from "../../../../shared/defaults.ts";
import { isRecord, list, number, record, worded } from "../../../../shared/read.ts";
import { botOf, type Realm } from "../realm.ts";
import { minute } from "../seeds/names.ts";
import { proposal, template } from "../seeds/templates.ts";
import { Refusal, type Routes } from "./routes.ts";

/** What the cloud keeps about the Bots: which one is primary, how the sidebar is arranged, templates, wishes. */
export function botRoutes(realm: Realm): Routes {
  const { scene, began } = realm;
  let primary = "main";
  // The layout object is changed in place, so holding it is fine. The Bots are read from the realm
  // each time, because restoring a backup puts a new list there.
  const { layout } = realm;
  const published = new Map<string, unknown>();
  let proposals = scene === "pending" ? [{ ...proposal, createdAt: began - 5 * minute }] : [];

  return {
    "GET /session/bots": () => realm.bots.map(({ id }) => ({ id, primary: id === primary })),
    "POST /session/bots/primary"({ body }) {
      primary = botOf(realm, body.id).id;
      return {};
    },
    "POST /session/provision": () => ({}),

    "GET /session/layout": () => ({ rev: layout.rev, ...layout.value }),
    "PUT /session/layout"({ body }) {
      // A writer must name the revision it read. If two both start from 3, the first makes it 4
      // and the second is refused with 409 instead of overwriting.
      if (body.baseRev !== layout.rev) throw new Refusal(409, "排列刚刚在别处改过了");
      const { pins, hidden, order, groups, looseAt } = record(body.layout);
      layout.value = {
        pins: list(pins),
        hidden: list(hidden),
        order: list(order),
        groups: list(groups).filter(isRecord),
        ...(number(looseAt) !== undefined && { looseAt }),
      };
      layout.rev += 1;
      return { rev: layout.rev };
    },

    "POST /session/templates"({ body }) {
      const id = `demo${realm.uuid().replace(/-/g, "").slice(0, 8)}`;
      published.set(id, body);
      return { ok: true, id, url: `${cloudService}/t/${id}` };
    },
    "GET /t/:id": ({ id }) => published.get(id.replace(/\.json$/, "")) ?? template,

    "GET /session/proposals": () => proposals,
    "POST /session/proposals/:id"({ id, body }) {
      // An id that is no longer listed changes nothing and gets the same answer.
      proposals = proposals.filter((one) => one.id !== id);
      return { ok: true, status: worded(body.status) };
    },
  };
}
