import type { Host } from "../../shared/channels.ts";
import { record, text } from "../../shared/read.ts";
import type { Place } from "../../shared/records.ts";
import { wentUnheard } from "../../shared/unheard.ts";
import { cached, useRemote } from "./surroundings/remote.ts";

/** How the computer is on which the Bots run, and what runs there. */
export interface CloudStatus {
  state: "running" | "asleep" | "preparing" | "unknown";
  image?: string;
  latest?: string;
  vezuzido?: string;
}

const states = ["running", "asleep", "preparing"] as const;

export function cloudOf(answer: unknown): CloudStatus {
  const { runState, phase, version } = record(answer);
  const { image, latestImage, vezuzido } = record(version);
  const told = runState ?? (phase === "settled" ? "running" : phase === "starting" ? "preparing" : undefined);
  return {
    state: states.find((state) => state === told) ?? "unknown",
    image: text(image) || undefined,
    latest: text(latestImage) || undefined,
    vezuzido: text(vezuzido) || undefined,
  };
}

const unsure = "没等到回答，还不知道开始了没有。等电脑连上，看看对话是不是已经变了，再决定要不要再来一次。";

/**
 * Waits for the answer to whatever starts the Bots' computer anew. Where it gets lost that may be under way, and asked
 * for again it would take away what there is to go back to.
 */
export async function begun(host: Pick<Host, "session">, starting: Promise<unknown>): Promise<void> {
  try {
    await starting;
  } catch (error) {
    if (!wentUnheard(error)) throw error;
    const { state } = cloudOf(await host.session("/session/status").catch(() => null));
    if (state !== "preparing") throw new Error(unsure);
  }
}

export interface CloudComputer {
  cloud: CloudStatus;
  /** Starts it anew: with what is newest, or as it was at the last backup. */
  restart(mode: "reset" | "update"): Promise<void>;
}

const unread: CloudStatus = { state: "unknown" };
const lookEvery = 15_000;
/** Nothing tells when it is up, which takes half a minute. */
const lookWhileWaking = 3000;

/** The computer at that place. */
export function useCloudComputer(host: Pick<Host, "session">, place?: Place): CloudComputer {
  const key = `computer:${place}`;
  const waking = cached<CloudStatus>(key)?.state === "preparing";
  const { data: cloud = unread, update } = useRemote(
    key,
    async () => cloudOf(await host.session("/session/status")),
    { persist: false, every: waking ? lookWhileWaking : lookEvery },
  );
  return {
    cloud,
    async restart(mode) {
      await begun(host, host.session(`/session/restart?mode=${mode}`, { method: "POST" }));
      update((now = unread) => ({ ...now, state: "preparing" }));
    },
  };
}
