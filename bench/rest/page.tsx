import "../../src/renderer/ui/kit/tokens.css";
import "../../src/renderer/ui/kit/base.css";
import { createRoot } from "react-dom/client";
import { newTurn } from "../../src/renderer/app/model/live.ts";
import { createStore, setStore } from "../../src/renderer/app/store/store.ts";
import { demoHost } from "../../src/renderer/demo/host.ts";
import { App } from "../../src/renderer/ui/app/App.tsx";
import { pageOf } from "../../src/renderer/ui/app/page-of-store.ts";
import { installBeat } from "../../src/renderer/ui/kit/beat.ts";
import { PageOf } from "../../src/renderer/ui/kit/page.ts";

// The main window on the simulated world, for `bench/rest.ts`.
const store = createStore({ host: demoHost("chat") });
setStore(store);
installBeat();

/** Lets the first Bots work without end. */
function work(count: number): void {
  const { bots } = store.snapshot();
  const turn = (id: string) => newTurn(id, Date.now(), { status: "导出订单" });
  store.patch({
    live: Object.fromEntries(bots.slice(0, count).map(({ id }) => [`agent:${id}:main`, turn(id)])),
  });
}

declare global {
  var rest: { work: typeof work };
}
globalThis.rest = { work };

createRoot(document.getElementById("root")!).render(
  <PageOf value={pageOf(store)}>
    <App />
  </PageOf>,
);
