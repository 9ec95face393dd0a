import type { DictationEvent } from "../../../shared/records.ts";
import type { Desk, Members } from "../desk.ts";

const heard = ["帮我", "帮我查一下", "帮我查一下明天", "帮我查一下明天东京的天气"];

/** Hears the same sentence every time, whoever speaks. */
export function dictationMembers({ clock, push }: Desk): Members<"dictate" | "stopDictate"> {
  let running: { id: string; timers: (() => void)[] } | null = null;

  function stop(id?: string): void {
    if (!running || running.id !== id) return;
    for (const cancel of running.timers) cancel();
    running = null;
    clock.after(300, () => push("dictation", { id, type: "final", text: heard.at(-1) }));
  }

  return {
    dictate() {
      stop(running?.id);
      const id = crypto.randomUUID();
      const at = (ms: number, event: Omit<DictationEvent, "id">) =>
        clock.after(ms, () => push("dictation", { id, ...event }));
      running = {
        id,
        timers: [
          at(200, { type: "ready" }),
          ...heard.map((text, index) => at(700 + 650 * index, { type: "partial", text })),
          ...Array.from({ length: 50 }, (_, beat) =>
            at(300 + 80 * beat, { type: "level", value: Math.abs(Math.sin(beat / 2)) * 0.8 }),
          ),
        ],
      };
      return id;
    },
    stopDictate: stop,
  };
}
