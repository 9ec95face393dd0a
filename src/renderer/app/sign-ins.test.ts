import { expect, test, vi } from "vitest";

test.each([
  ["leaves the apps", false],
  ["closes the window", true],
])(
  "whoever %s while they sign in finds the account there, with the rights of the others",
  async (_, ends) => {
    vi.useFakeTimers();
    vi.resetModules();
    const { goOnSigningIn, waitForSignIn } = await import("./sign-ins.ts");
    const { cached } = await import("./surroundings/remote.ts");
    const account = { id: "github-3", app: "github", slot: 3, state: "connected", checkedAt: 0 };
    const set: unknown[] = [];
    let restarts = 1;
    const host = {
      session: async (path: string) =>
        path === "/session/mcp" ? [] : { catalog: [], connections: [{ ...account }] },
      async call(method: string, params: unknown) {
        // A new account has the gateway start anew.
        if (restarts-- > 0) throw new Error("还没连上云电脑");
        if (method === "halvex.tools.policy") return { servers: { github: { writes: "never" } } };
        set.push(params);
      },
    };
    const { kept } = await import("./surroundings/kept.ts");
    const { signInsKey } = await import("./surroundings/gateway.ts");
    const ofAnotherWindow = { app: "calendar", id: "calendar-1", since: 0, began: Date.now(), beside: [] };
    kept.setItem(signInsKey, JSON.stringify([ofAnotherWindow]));
    const gone = { session: () => new Promise(() => {}) };
    waitForSignIn((ends ? gone : host) as never, "github", "github-3", 0, ["github"]);
    await vi.advanceTimersByTimeAsync(10_000);
    expect(set).toEqual([]);
    account.checkedAt = 1;
    if (ends) goOnSigningIn(host as never);
    await vi.advanceTimersByTimeAsync(6000);
    expect(set).toEqual([{ server: "github-3", writes: "never" }]);
    expect(cached("connectors")).toMatchObject({ connections: [{ id: "github-3", checkedAt: 1 }] });
    expect(JSON.parse(kept.getItem(signInsKey) ?? "")).toEqual([ofAnotherWindow]);
    vi.useRealTimers();
  },
);
