import type { PhoneParts } from "./host/host.ts";

// The application around the page. Only this module knows how its web view offers it.

interface Plugins {
  HalvexAuth: {
    /** Shows a page over the application, and answers the address of that scheme at which it ends. */
    browse(input: { url: string; scheme: string }): Promise<{ url: string }>;
    closeBrowse(): Promise<void>;
    apple(input: { nonce: string }): Promise<{ identityToken: string }>;
    about(): Promise<{ model: string; system: string }>;
  };
  App: {
    addListener(name: "appUrlOpen", listener: (event: { url: string }) => void): void;
    addListener(name: "resume", listener: () => void): void;
    getLaunchUrl(): Promise<{ url: string } | null | undefined>;
  };
}

declare global {
  /** What the web view of the phone application hands its page. */
  var Capacitor: { getPlatform(): string; Plugins: Partial<Plugins> } | undefined;
}

const plugins = (): Partial<Plugins> =>
  globalThis.Capacitor?.getPlatform() === "ios" ? globalThis.Capacitor.Plugins : {};

/** What the application does better than the page; nothing in a plain browser. */
export function nativeParts(): Partial<PhoneParts> {
  const { HalvexAuth: native } = plugins();
  if (!native) return {};
  return {
    browse: async (url) => (await native.browse({ url, scheme: "halvexbot" })).url,
    closeBrowse: () => void native.closeBrowse().catch(() => {}),
    apple: async (nonce) => (await native.apple({ nonce })).identityToken,
    async about() {
      const { model, system } = await native.about();
      return { device: model, system };
    },
  };
}

export interface NativeEvents {
  /** The system hands the application one of its links. */
  link(url: string): void;
  /** The person comes back to the application. */
  foreground(): void;
}

export function onNative({ link, foreground }: NativeEvents): void {
  const { App } = plugins();
  const take = (url: string | undefined) => url && /^halvexbot:\/\//i.test(url) && link(url);
  App?.addListener("appUrlOpen", ({ url }) => take(url));
  App?.addListener("resume", foreground);
  App?.getLaunchUrl().then(
    (launch) => take(launch?.url),
    () => {},
  );
}
