import "../src/renderer/ui/kit/tokens.css";
import "../src/renderer/ui/kit/base.css";
import { createRoot } from "react-dom/client";
import { kept } from "../src/renderer/app/page/kept.ts";
import { thisPage } from "../src/renderer/app/page/page.ts";
import { route } from "../src/renderer/app/route.ts";
import { createStore, setStore } from "../src/renderer/app/store/store.ts";
import { App } from "../src/renderer/ui/app/App.tsx";
import { pageOf } from "../src/renderer/ui/app/page.ts";
import { PageOf } from "../src/renderer/ui/kit/page.ts";
import { createPhoneHost } from "./host/host.ts";
import { openRecord } from "./host/record.ts";
import { sealedStore } from "./host/web.ts";

const host = createPhoneHost({
  keeper: await openRecord(sealedStore(), localStorage),
  clock: thisPage.clock,
  storage: localStorage,
  fetch: globalThis.fetch.bind(globalThis),
  WebSocket,
  userAgent: navigator.userAgent,
  browse: async (url) => void window.open(url, "_blank", "noopener"),
  copy: (text) => navigator.clipboard.writeText(text),
  route,
  confirm: async (name) => window.confirm(`要连到 ${name} 吗？这台手机会离开现在的云电脑。`),
});
await kept.ready;
const store = createStore({ host });
setStore(store);
createRoot(document.getElementById("root")!).render(
  <PageOf value={pageOf(store)}>
    <App />
  </PageOf>,
);
