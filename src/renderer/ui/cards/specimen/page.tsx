/*
 * Starts the specimen page: it builds a store on the demo host, hands it over and renders the
 * chosen sections into the root element. The address decides what is seen, through "theme" and
 * "only".
 */
import "../../kit/tokens.css";
import "../../kit/base.css";
import { createRoot } from "react-dom/client";
import { createStore, setStore } from "../../../app/store/store.ts";
import { demoHost } from "../../../demo/host.ts";
import { pageOf } from "../../app/page-of-store.ts";
import { PageOf } from "../../kit/page.ts";
import { Extremes } from "./extremes.tsx";
import { Gallery } from "./gallery.tsx";
import { ListingParts } from "./listings.tsx";
import { MapParts } from "./maps.tsx";
import styles from "./page.module.css";
import { ResultParts } from "./results.tsx";

/**
 * Read once at loading, so another choice needs a reload.
 */
const query = new URLSearchParams(location.search);
document.documentElement.dataset.theme = query.get("theme") ?? "system";
/**
 * The store is set before anything renders, and the same one feeds `PageOf` below.
 */
const store = createStore({ host: demoHost("chat") });
setStore(store);

/** What the cards share. With "?only=地图", one section alone. */
const sections = {
  卡片: Gallery,
  结果: ResultParts,
  列表: ListingParts,
  地图: MapParts,
  极端: Extremes,
};

// An "only" that matches no title leaves the page empty; without it each title matches itself.
createRoot(document.getElementById("root")!).render(
  <PageOf value={pageOf(store)}>
    <main className={styles.page}>
      {Object.entries(sections).map(
        ([title, Parts]) =>
          (query.get("only") ?? title) === title && (
            <section key={title}>
              <h2>{title}</h2>
              <Parts />
            </section>
          ),
      )}
    </main>
  </PageOf>,
);
