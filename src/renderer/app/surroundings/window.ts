import { kept } from "./kept.ts";

/** The window around a page. */
export interface PageWindow {
  focused(): boolean;
  visible(): boolean;
  /** Hears each time the window gets the focus. */
  onFocus(listener: () => void): void;
  /** Hears each time the page is shown or hidden. */
  onVisibility(listener: () => void): void;
  /** Hears each time the person turns to another window, and as the page is hidden or goes. */
  onLeave(listener: () => void): void;
  /** Hears which kept key another window of this device has changed. */
  onStored(listener: (key: string) => void): void;
  /** Whether the person lets the application show desktop notices; "denied" where there are none. */
  mayNotify(): NotificationPermission;
  askToNotify(): void;
  /** `open` runs when the person clicks the notice. */
  notify(title: string, body: string, open: () => void): void;
}

export const thisWindow: PageWindow = {
  focused: () => document.hasFocus(),
  visible: () => document.visibilityState === "visible",
  onFocus: (listener) => addEventListener("focus", listener),
  onVisibility: (listener) => document.addEventListener("visibilitychange", listener),
  onLeave(listener) {
    addEventListener("blur", listener);
    thisWindow.onVisibility(listener);
  },
  onStored: kept.onChange,
  mayNotify: () => (typeof Notification === "undefined" ? "denied" : Notification.permission),
  askToNotify() {
    Notification.requestPermission().catch(() => {});
  },
  notify(title, body, open) {
    const notice = new Notification(title, { body, silent: false });
    notice.onclick = () => {
      window.focus();
      open();
    };
  },
};
