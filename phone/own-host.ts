import { arrive } from "../src/renderer/app/route.ts";
import { thisPage } from "../src/renderer/app/surroundings/surroundings.ts";
import { unasked } from "../src/renderer/ui/kit/unasked.ts";
import { createPhoneHost, type PhoneHost } from "./host/host.ts";
import { openRecord } from "./host/record.ts";
import { sealedStore } from "./host/sealed.ts";
import { nativeParts, onNative } from "./native.ts";

/** The phone's own host, which joins a gateway. */
export function ownHost(): PhoneHost {
  const host = createPhoneHost({
    keeper: openRecord(sealedStore(thisPage.clock), thisPage.storage, thisPage.clock),
    clock: thisPage.clock,
    storage: thisPage.storage,
    fetch: fetch.bind(globalThis),
    WebSocket,
    userAgent: navigator.userAgent,
    browse: async (url) => {
      window.open(url, "_blank", "noopener");
      return undefined;
    },
    copy: (text) => navigator.clipboard.writeText(text),
    route: (link) => unasked(() => arrive(link)),
    confirm: async (name) =>
      window.confirm(
        `要连到 ${name} 吗？一个链接带来了它的连接码。接受后，这台手机上看到的就是发出连接码的人的 Bot。如果你刚才没有点过「连接」，也没有扫过自己电脑上的二维码，请不要接受。`,
      ),
    ...nativeParts(),
  });
  const foreground = async () => {
    if ((await host.state()).phase === "offline") await host.reconnect();
  };
  onNative({ link: (link) => void host.arrive(link), foreground });
  addEventListener("online", () => void host.hurry());
  // Only while the page is being developed: an address must not join a gateway on its own.
  if (import.meta.env.DEV && location.hash.length > 1)
    host.state().then(({ phase }) => {
      if (phase === "unpaired") void host.pair(decodeURIComponent(location.hash.slice(1)));
    });
  return host;
}
