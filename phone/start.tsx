import { createRoot } from "react-dom/client";
import { beginCarefully } from "../src/renderer/app/surroundings/careful.ts";
import { installFollow } from "../src/renderer/app/surroundings/follow.ts";
import { kept } from "../src/renderer/app/surroundings/kept.ts";
import { Guard } from "../src/renderer/ui/app/Guard.tsx";
import { installBeat } from "../src/renderer/ui/kit/beat.ts";
import { installClicks } from "../src/renderer/ui/kit/clicks.ts";
import { initials } from "../src/renderer/ui/kit/initials.ts";
import { type PageAccess, PageOf } from "../src/renderer/ui/kit/page.ts";
import { Me } from "../src/renderer/ui/kit/Stack.tsx";
import { type ChromeHost, isNative } from "./native.ts";
import { createStore, type Store, setStore } from "./store/store.ts";
import { expectsFiles } from "./store/unsent.ts";
import { openFiles } from "./store/waiting-files.ts";
import { App } from "./ui/app/App.tsx";
import { useDevice } from "./ui/app/device.ts";
import { pageOf } from "./ui/app/page-of-store.ts";
import { watchViewport } from "./ui/app/viewport.ts";

/** Safari does not tell when it has nothing to do. */
function installIdleTime(): void {
  globalThis.requestIdleCallback ??= (run) =>
    window.setTimeout(run, 50, { didTimeout: false, timeRemaining: () => 10 });
  globalThis.cancelIdleCallback ??= clearTimeout;
}

/** Makes the page's one store on this host, and shows the page. */
export async function startPhone(host: ChromeHost): Promise<Store> {
  // In a browser another tab may have begun just now.
  const warning = isNative() ? beginCarefully() : undefined;
  await kept.ready;
  const store = createStore({ host, files: await openFiles(expectsFiles(kept)) });
  setStore(store);
  installIdleTime();
  installFollow();
  installBeat();
  installClicks();
  watchViewport();
  // Whether the phone has a gateway is known a moment later than which chats it showed last.
  if (store.snapshot().bots.length === 0) await host.state();
  const page = pageOf(store);
  if (warning) page.tell?.(warning);
  createRoot(document.getElementById("root")!).render(<Root page={page} />);
  requestIdleCallback(async () => {
    const { installCopying } = await import("../src/renderer/ui/message/copying.ts");
    installCopying();
  });
  return store;
}

const Root = ({ page }: { page: PageAccess }) => (
  <PageOf value={page}>
    <Me value={initials(useDevice())}>
      <Guard title="页面没能显示出来" action="重新载入" onAgain={() => location.reload()}>
        <App />
      </Guard>
    </Me>
  </PageOf>
);
