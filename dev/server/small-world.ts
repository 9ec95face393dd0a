/*
 * Plays a chat backend in memory: `request` looks a method up by name, and a sent message is
 * answered by an echo that goes out through `emit` piece by piece as the clock moves on. `chats`
 * keeps whole messages by session, and `running` keeps how to stop an answer that is still being
 * told.
 */
import type { World, WorldOptions } from "../../src/renderer/demo/world/contract.ts";

/** Two Bots that repeat what they are told. */
export function createSmallWorld({ clock, emit }: WorldOptions): World {
  const agents = [
    { id: "main", identity: { name: "小哈" } },
    { id: "data", identity: { name: "数据" } },
  ];
  const chats = new Map<string, Record<string, unknown>[]>();
  const running = new Map<string, () => void>();
  let lastId = 0;
  // Puts a new array in place of the old one, so a history handed out earlier doesn't grow.
  const add = (key: string, message: Record<string, unknown>) => {
    lastId += 1;
    chats.set(key, [...(chats.get(key) ?? []), { id: `m${lastId}`, timestamp: clock.now(), ...message }]);
  };
  const methods: Record<string, (params: Record<string, unknown>) => unknown> = {
    "agents.list": () => ({ defaultId: "main", agents }),
    "sessions.list": () => ({ sessions: [] }),
    "chat.history": ({ sessionKey }) => ({ messages: chats.get(String(sessionKey)) ?? [] }),
    "chat.abort": ({ sessionKey }) => {
      running.get(String(sessionKey))?.();
      return {};
    },
    "chat.send": ({ sessionKey, message, idempotencyKey }) => {
      const key = String(sessionKey);
      // Taken before `add` raises `lastId`, so each send gets its own run id: the first is run-0
      // and its message m1.
      const runId = `run-${lastId}`;
      const answer = `收到：「${message}」。`;
      add(key, { role: "user", content: message, idempotencyKey });
      let told = 0;
      let cancel = () => {};
      // Each delta carries the whole answer so far. For "hi" the answer has eight characters, so
      // `told` is 4, then 8, and the second step also ends the run.
      const step = () => {
        told += 4;
        const content = answer.slice(0, told);
        emit({
          event: "chat",
          payload: { sessionKey: key, runId, state: "delta", message: { role: "assistant", content } },
        });
        if (told < answer.length) {
          cancel = clock.after(20, step);
          return;
        }
        // Stored before `final` goes out, so that the history already has the answer then. An
        // aborted answer isn't stored.
        add(key, { role: "assistant", content: answer });
        running.delete(key);
        emit({ event: "chat", payload: { sessionKey: key, runId, state: "final" } });
      };
      cancel = clock.after(20, step);
      // Reads `cancel` only when called, and so stops the latest step, not the first.
      running.set(key, () => {
        cancel();
        running.delete(key);
        emit({ event: "chat", payload: { sessionKey: key, runId, state: "aborted" } });
      });
      return { runId };
    },
  };
  return {
    async request(method, params) {
      const answer = methods[method];
      if (!answer) throw new Error(`unknown method: ${method}`);
      return answer(params);
    },
    async cloud(path) {
      return path === "/session/status"
        ? { status: 200, body: { runState: "running", version: { image: "1" } } }
        : { status: 404 };
    },
    file: () => null,
    close() {
      for (const cancel of running.values()) cancel();
    },
  };
}
