import type { Host } from "../src/shared/channels.ts";
import type { PhoneParts } from "./host/host.ts";

// The application around the page. Only this module knows how its web view offers it.

/** A button that the application draws around the page; a press tells its id. */
export interface ToolbarItem {
  id: string;
  label: string;
  /** The name of a symbol of the system. */
  symbol?: string;
  /** The button opens these; a press on one tells its id. */
  menu?: readonly ToolbarItem[];
  disabled?: boolean;
  danger?: boolean;
  /** Drawn in place of a symbol. */
  text?: string;
  /** Drawn as the badge of an account. */
  avatar?: boolean;
}

export interface Toolbar {
  leading: readonly ToolbarItem[];
  trailing: readonly ToolbarItem[];
  bottom: readonly ToolbarItem[];
}

interface Plugins {
  HalvexAuth: {
    /** Replaces the whole toolbar, and answers whether the application drew it. */
    chrome(toolbar: Toolbar): Promise<{ native: boolean }>;
    /** Paints the application's own bars. */
    background(input: { color: string }): Promise<void>;
    /** Shows a page over the application, and answers the address of that scheme at which it ends. */
    browse(input: { url: string; scheme: string }): Promise<{ url: string }>;
    closeBrowse(): Promise<void>;
    apple(input: { nonce: string }): Promise<{ identityToken: string }>;
    about(): Promise<{ model: string; system: string }>;
    addListener(
      name: "chrome",
      listener: (event: { id: string }) => void,
    ): Promise<{ remove(): Promise<void> }>;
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

/** Whether the application stands around the page. */
export const isNative = (): boolean => plugins().HalvexAuth !== undefined;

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

/** The buttons around the page, where the application draws them. */
interface Chrome {
  chrome(toolbar: Toolbar): Promise<boolean>;
  /** Answers the function that stops listening. */
  onChrome(listener: (id: string) => void): () => void;
}

export type ChromeHost = Host & Partial<Chrome>;

export function withNativeChrome(host: Host): ChromeHost {
  const { HalvexAuth: native } = plugins();
  if (!native) return host;
  const root = document.documentElement;
  root.toggleAttribute("data-native", true);

  const paint = () =>
    requestAnimationFrame(() => {
      const probe = document.createElement("div");
      probe.style.cssText = "position:fixed;visibility:hidden;background:var(--page)";
      document.body.append(probe);
      const color = getComputedStyle(probe).backgroundColor;
      probe.remove();
      native.background({ color }).catch(() => {});
    });
  new MutationObserver(paint).observe(root, { attributeFilter: ["data-theme"] });
  matchMedia("(prefers-color-scheme: dark)").addEventListener("change", paint);
  paint();

  return {
    ...host,
    chrome: async (toolbar) => (await native.chrome(toolbar)).native,
    onChrome(listener) {
      const handle = native.addListener("chrome", ({ id }) => listener(id));
      return () => void handle.then((one) => one.remove());
    },
  };
}

interface NativeEvents {
  /** The system hands the application one of its links. */
  link(url: string): void;
  /** The person comes back to the application. */
  foreground(): void;
}

/** The system names the link that launched the application to each page of it, also to one that was loaded again. */
const launchedKey = "halvex.launched";

export function onNative({ link, foreground }: NativeEvents): void {
  const { App } = plugins();
  const take = (url: string | undefined) => url && /^halvexbot:\/\//i.test(url) && link(url);
  App?.addListener("appUrlOpen", ({ url }) => take(url));
  App?.addListener("resume", foreground);
  App?.getLaunchUrl().then(
    (launch) => {
      if (!launch || sessionStorage.getItem(launchedKey) === launch.url) return;
      sessionStorage.setItem(launchedKey, launch.url);
      take(launch.url);
    },
    () => {},
  );
}
