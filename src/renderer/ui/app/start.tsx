/*
 * Sets up a window's page: the store, the page-wide listeners and the frame around its screens.
 * `startPage` is asynchronous and leaves the drawing to its caller, who gets the store first and
 * can use it before calling `draw`.
 */
import type { ReactNode } from "react";
import { createRoot } from "react-dom/client";
import type { Host } from "../../../shared/channels.ts";
import { createStore, setStore } from "../../app/store/store.ts";
import { beginCarefully } from "../../app/surroundings/careful.ts";
import { installFollow } from "../../app/surroundings/follow.ts";
import { kept } from "../../app/surroundings/kept.ts";
import { useDevice } from "../entry/device.ts";
import { installBeat } from "../kit/beat.ts";
import { installClicks } from "../kit/clicks.ts";
import { initials } from "../kit/initials.ts";
import { type PageAccess, PageOf } from "../kit/page.ts";
import { Me } from "../kit/Stack.tsx";
import { installCopying } from "../message/copying.ts";
import { Guard } from "./Guard.tsx";
import { pageOf } from "./page-of-store.ts";

/** Makes the page's one store, and what all of its screens rely on. `draw` shows the first of them. */
export async function startPage(host: Host, kind: { quiet?: boolean; shows?: boolean } = {}) {
  const warning = beginCarefully();
  // The store is created after this has settled, so what `kept` loads is there by then.
  await kept.ready;
  const store = createStore({ host, ...kind });
  setStore(store);
  installFollow();
  installBeat();
  installClicks();
  installCopying();
  // Where no Bots are known, only the link tells whether this is the first start.
  if (store.snapshot().bots.length === 0) await host.state().catch(() => {});

  const page = pageOf(store);
  // The warning becomes a fault of the selected chat; without a selection, `tell` drops it.
  if (warning) page.tell?.(warning);
  return {
    store,
    // Makes a new React root on the same element, so it is meant to be called once per page;
    // `screen` can update itself afterwards.
    draw: (screen: ReactNode) =>
      createRoot(document.getElementById("root")!).render(<Around page={page}>{screen}</Around>),
  };
}

/**
 * The guard lies within both providers, so its fallback can use them too. Its button reloads the
 * window, as there is no outer screen to return to.
 */
const Around = ({ page, children }: { page: PageAccess; children: ReactNode }) => (
  <PageOf value={page}>
    <Me value={initials(useDevice())}>
      <Guard title="窗口没能显示出来" action="重新载入" onAgain={() => location.reload()}>
        {children}
      </Guard>
    </Me>
  </PageOf>
);
