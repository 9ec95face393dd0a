import { describe, expect, test } from "vitest";
import type { Host } from "../../../shared/channels.ts";
import {
  ownServers,
  readDirectory,
  readServers,
  rightsOf,
  serversFor,
  unknownText,
  whoOf,
} from "../../app/connectors.ts";
import { addWithToken, removeServer, serverId, writeServer } from "../../app/servers.ts";
import { heldClock } from "../../demo/world/held-clock.ts";
import { appLogos, monoLogos } from "../kit/logos.ts";

test("an account is called by what tells it apart", () => {
  const account = { label: "", account: "", slot: 3 };
  expect(whoOf(account)).toBe("第 3 个账号");
  expect(whoOf({ ...account, account: "me", label: "工作" })).toBe("工作");
});

test("a link to an app that isn't known has the application say nothing of its own", () => {
  expect(unknownText("figma")).toBe("Figma 现在还不能在这里连接。");
  expect(unknownText("账号已停用，请打 400-1234。应用")).toBe("这个应用现在还不能在这里连接。");
});

test("a directory leads to web pages alone, and survives wrong members", () => {
  const { catalog, connections } = readDirectory({
    catalog: [
      { id: "a", createUrl: "javascript:alert(1)", unavailable: true, fields: [{ key: "constructor" }] },
    ],
    connections: [null],
  });
  expect(catalog[0]).toMatchObject({ createUrl: "", unavailable: "现在连不了", fields: [] });
  expect(connections[0]).toMatchObject({ id: "", slot: 1 });
});

test("servers of apps and of the gateway itself are not the person's own, which get no app's rights", () => {
  const servers = readServers({
    servers: [
      { id: "ui" },
      { id: "github", url: "https://cloud.example/connectors/mcp/github" },
      { id: "notion", url: "http://connectors.cloud.internal:8080/mcp/notion" },
      { id: "linear", url: "https://mcp.linear.example" },
      { id: "firm", url: "https://connectors.firm.example/mcp/tools?api_key=secret" },
      { id: "github-helper", url: "https://tools.example" },
    ],
  });
  const { connections } = readDirectory({ connections: [{ id: "github", state: "connected" }] });
  expect(rightsOf(connections, servers)).toEqual(["github"]);
  expect(ownServers(servers).map(({ id, url }) => [id, url])).toEqual([
    ["linear", "https://mcp.linear.example"],
    ["firm", "https://connectors.firm.example/mcp/tools?…"],
    ["github-helper", "https://tools.example"],
  ]);
});

test.each<[string, Parameters<typeof serversFor>[0], string[], string[]]>([
  ["one server an account", { id: "f3", app: "figma", slot: 3 }, ["figma"], ["figma-3"]],
  ["pasted tokens serve the app", { id: "notion-token", slot: 1 }, ["notion", "notions"], ["notion"]],
  [
    "the first account has none of the second's",
    { id: "google", slot: 1 },
    ["google-mail", "google-mail-2", "google-2", "google-mail"],
    ["google-mail"],
  ],
  [
    "nor the second any of the first's",
    { id: "g2", app: "google", slot: 2 },
    ["google-mail", "google-mail-2", "google-2", "google-a1-2"],
    ["google-mail-2", "google-2"],
  ],
])("tools by account: %s", (_, account, listed, own) => {
  expect(
    serversFor(
      account,
      listed.map((id) => ({ id })),
    ),
  ).toEqual(own);
});

describe("a server with a token", () => {
  function gateway(servers: Record<string, unknown>, env = "TOKEN_A") {
    const sent: string[] = [];
    const host = {
      async call(method: string, params: { raw?: string }) {
        if (method === "config.patch") sent.push(params.raw!);
        return { hash: "1", config: { mcp: { servers } } };
      },
      async session(path: string, init?: { method?: string }) {
        if (init?.method === "DELETE") sent.push(path);
        return path === "/session/mcp" ? [] : { state: "connected", env };
      },
    };
    return { tools: { host: host as unknown as Host, clock: heldClock(0) }, sent };
  }
  const typed = { name: " My Server! ", url: "https://a.example/sse", token: "secret" };

  test("is written with a reference to the token, never with it", async () => {
    const { tools, sent } = gateway({});
    await addWithToken(tools, typed);
    expect(JSON.parse(sent[0]!).mcp.servers).toEqual({
      "my-server": {
        url: typed.url,
        transport: "sse",
        headers: { Authorization: `Bearer $\{TOKEN_A}` },
      },
    });
    expect(serverId("服务器")).toBe("");
  });

  test("loses its reference when the server wants no token any more", async () => {
    const url = "https://a.example/mcp";
    const { tools, sent } = gateway({ old: { url, headers: { Authorization: "Bearer x" } } });
    for (const id of ["new", "old"]) await writeServer(tools, { id, url });
    const server = { url, transport: "streamable-http" };
    expect(sent.map((patch) => JSON.parse(patch).mcp.servers)).toEqual([
      { new: server },
      { old: { ...server, headers: null } },
    ]);
  });

  test("is refused with a password in its address, which the Bots could read", async () => {
    const { tools, sent } = gateway({});
    const url = "https://me:secret@a.example/mcp";
    await expect(writeServer(tools, { id: "a", url })).rejects.toThrow("Bearer 令牌");
    await expect(addWithToken(tools, { ...typed, url })).rejects.toThrow("Bearer 令牌");
    expect(sent).toEqual([]);
  });

  test("takes no other server's place", async () => {
    const { tools, sent } = gateway({ "my-server": { url: "https://b.example" } });
    await expect(addWithToken(tools, typed)).rejects.toThrow("换个名字");
    // The cloud service names one that wants no token, and knows nothing of the configuration.
    await expect(writeServer(tools, { id: "my-server", url: typed.url })).rejects.toThrow("换个名字");
    expect(sent).toEqual([]);
  });

  test("goes with its token; one without leaves the secret of the same name", async () => {
    const { tools, sent } = gateway({
      a: { headers: { Authorization: `Bearer $\{TOKEN_A}` } },
      b: { url: "" },
    });
    await removeServer(tools, "a");
    await removeServer(tools, "b");
    expect(sent).toEqual([
      '{"mcp":{"servers":{"a":null}}}',
      "/session/connectors/secret-a",
      '{"mcp":{"servers":{"b":null}}}',
    ]);
    await expect(removeServer(tools, "c")).rejects.toThrow("不是在这里添加的");
    const host = { call: tools.host.call, session: () => Promise.reject(new Error("没有回应")) } as never;
    await expect(removeServer({ ...tools, host }, "a")).rejects.toThrow("可能还在云端：没有回应");
  });

  test("is not written when its token could not be kept", async () => {
    const { tools, sent } = gateway({}, "");
    await expect(addWithToken(tools, typed)).rejects.toThrow("密钥没存上");
    expect(sent).toEqual([]);
  });
});

test("a pasted token's entry has the app's logo", () => {
  expect(Object.keys(appLogos)).toHaveLength(28);
  expect(appLogos["github-token"]).toBe(appLogos.github);
  expect(monoLogos.has("x")).toBe(true);
  expect(monoLogos.has("x-token")).toBe(false);
});
