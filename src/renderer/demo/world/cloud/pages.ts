/*
 * Lists the published pages and switches their sharing, keeping the result on the realm itself. A
 * page leaves here with a url in place of its sample name.
 */
import type { PublishedPage, Realm } from "../realm.ts";
import { shareAddress } from "../seeds/pages.ts";
import { Refusal, type Routes } from "./routes.ts";

export function pageRoutes(realm: Realm): Routes {
  const listed = ({ sample, ...page }: PublishedPage) => ({ ...page, url: realm.samplePage(sample) });

  return {
    "GET /session/pages": () => ({ pages: realm.pages.map(listed) }),

    "POST /session/pages/:id/share"({ id, body }) {
      const before = realm.pages.find((page) => page.id === id);
      if (!before) throw new Refusal(404, "这个网页已经删了");
      // The old address is dropped first, so a page that is no longer shared carries none.
      const { shareUrl: _, ...rest } = before;
      // Only an explicit false ends sharing.
      const shared = body.on !== false;
      const page = { ...rest, shared, ...(shared && { shareUrl: shareAddress(id) }) };
      realm.pages = realm.pages.map((one) => (one === before ? page : one));
      return { ok: true, page: listed(page) };
    },
  };
}
