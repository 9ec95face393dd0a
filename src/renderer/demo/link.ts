/*
 * Plays the connection to the gateway as one state that timers move from phase to phase. The scene
 * picks the starting phase, and pairing, signing in and restarting each end in ready after a fixed
 * delay. Every later change goes through setLink, which asks for the current place and pushes the
 * result.
 */
import { cloudService } from "../../shared/defaults.ts";
import type { LinkState, PlaceStatus } from "../../shared/records.ts";
import type { Desk, Members } from "./desk.ts";

const starts: Record<string, Omit<LinkState, "place">> = {
  pair: { phase: "unpaired" },
  clip: { phase: "unpaired" },
  fresh: { phase: "unpaired" },
  browser: { phase: "unpaired" },
  approval: { phase: "approval", pairing: true },
  pairing: { phase: "connecting", pairing: true },
  boot: { phase: "connecting", waking: true },
};

/** Names only a gateway that nobody reaches. */
const copiedCode = `hx1:${btoa(JSON.stringify({ url: "wss://gateway.example/" })).replace(/=+$/, "")}:demo-grant`;

export function createLink(desk: Desk, place: () => PlaceStatus) {
  const { scene, clock, push } = desk;
  // A scene without an entry in starts adds nothing to the spread and stays ready.
  let state: LinkState = { phase: "ready", ...starts[scene], place: place().place };

  function setLink(next: Omit<LinkState, "place">): void {
    // The former state is not merged in, so flags such as pairing or waking vanish unless the new
    // phase names them.
    state = { ...next, place: place().place };
    push("stateChanged", state);
  }

  const ready = () => setLink({ phase: "ready" });
  if (scene === "boot") clock.after(8000, ready);

  const members: Members<
    "state" | "pair" | "peek" | "signIn" | "reopen" | "cancelSignIn" | "unpair" | "reconnect" | "relaunch"
  > = {
    state: () => state,
    pair() {
      setLink({ phase: "connecting", pairing: true });
      clock.after(2400, ready);
    },
    peek: () => (scene === "clip" ? copiedCode : null),
    signIn(address) {
      // Without an address the fresh scene has nowhere to sign in and says so with null.
      if (scene === "fresh" && !address) return null;
      // In the browser scene no timer is set, so the sign-in stays waiting. Elsewhere it connects
      // after 4 seconds and is ready after 6.4, both counted from this call.
      if (scene !== "browser") {
        clock.after(4000, () => setLink({ phase: "connecting", pairing: true }));
        clock.after(6400, ready);
      }
      return { url: `${cloudService}/connect?from=app&challenge=demo`, code: "428 617" };
    },
    reopen() {},
    cancelSignIn() {},
    unpair: () => setLink({ phase: "unpaired" }),
    reconnect() {},
    relaunch: () => location.reload(),
  };

  return {
    members,
    /** The Bots' computer starts anew. */
    restart() {
      setLink({ phase: "connecting", waking: true });
      clock.after(4000, ready);
    },
    /** Tells the same phase again, with the place of now. */
    retell() {
      const { place: _, ...same } = state;
      setLink(same);
    },
  };
}
