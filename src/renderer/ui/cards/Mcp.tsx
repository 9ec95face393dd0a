import { type MouseEvent, useEffect } from "react";
import { type ConnectorAccount, connected, loadDirectory } from "../../app/connectors.ts";
import { type McpCard as Mcp, mcpSlug } from "../../app/model/cards.ts";
import { writeServer } from "../../app/servers.ts";
import { useRemote } from "../../app/surroundings/remote.ts";
import { thisPage } from "../../app/surroundings/surroundings.ts";
import { useActing } from "../kit/acting.ts";
import { Button } from "../kit/Button.tsx";
import { useMember, usePage, usePhone } from "../kit/page.ts";
import { useWords } from "../kit/words.ts";
import type { CardProps } from "./card-place.ts";
import { Frame, Head } from "./parts/Frame.tsx";
import { useSettled } from "./settled.ts";

const lookMs = 3000;

/** The connection that the card asks for, when there is one already. */
export function connectionFor({ name, url }: Mcp, connections: readonly ConnectorAccount[]) {
  const id = mcpSlug(name, url);
  const wanted = new URL(url);
  return connections.find((one) => {
    if (!connected(one)) return false;
    if (one.id === id) return true;
    const there = URL.canParse(one.url) && new URL(one.url);
    return there && there.origin === wanted.origin && ["/", there.pathname].includes(wanted.pathname);
  });
}

const accountText = (account?: string): string => (account ? `：${account}` : "");

const nothing = { phase: "idle" as "idle" | "waiting" | "done", note: "" };

/** Connects a server whose tools the Bots can use. */
export function McpCard({ card }: CardProps<"mcp">) {
  const { host } = usePage();
  const member = useMember();
  const [{ phase, note }, set] = useWords("connection", nothing);
  const { busy, problem, act } = useActing();
  const settled = useSettled();
  const waits = phase === "waiting";
  const { data, reload } = useRemote("connectors", () => loadDirectory(host), {
    every: waits ? lookMs : undefined,
  });
  const known = connectionFor(card, data?.connections ?? []);
  const found = known && `已连接${accountText(known.account)}`;
  useEffect(() => {
    if (waits && found) set({ phase: "done", note: found });
  }, [waits, found, set]);
  const done = !busy && (phase === "done" || known !== undefined);
  // Its sign-in comes back to a computer alone.
  const elsewhere = usePhone() && !done;

  const login = () => host.mcpLogin({ url: card.url, name: card.name });
  async function connect() {
    const { state, id, url, account, tools } = await login();
    if (state === "waiting") {
      set({ phase: "waiting", note: "在浏览器里登录完就好，连上后 Bot 会自己告诉你。" });
      return;
    }
    if (state === "open") await writeServer({ host, clock: thisPage.clock }, { id, url: url || card.url });
    const found = `连上了${tools ? `，${tools} 个工具` : ""}${accountText(account)}`;
    set({ phase: "done", note: state === "open" ? "连上了，它不用登录" : found });
    void reload();
  }
  const press = ({ detail }: MouseEvent) => {
    // Whoever has closed the page of the sign-in gets it back, though not by a double click.
    if (!busy) void act("connect", connect);
    else if (detail < 2) void login().catch(() => {});
  };

  const said = elsewhere
    ? "在电脑上的 Halvex Bot 里登录，连上后 Bot 会自己接着做。"
    : busy
      ? "浏览器里登录一下，登完会自动回来。"
      : (phase !== "done" && found) || problem || note || card.reason;
  return (
    <Frame label={`连接 ${card.name}`}>
      <Head
        mark="plug"
        title={`连接 ${card.name}`}
        note={
          <>
            {said}
            {said && <br />}
            {/* Whole: on one host stand the servers of many. */}
            {new URL(card.url).href}
          </>
        }
      >
        {elsewhere ? null : waits && !done ? (
          <Button tone="main" onClick={() => set({ phase: "done", note: "登好了，Bot 会自己接着做" })}>
            登好了
          </Button>
        ) : (
          <Button tone="main" disabled={done || member} early={!settled} onClick={press}>
            {done ? "已连接" : busy ? "正在登录…" : member ? "要主人来连" : "登录并连接"}
          </Button>
        )}
      </Head>
    </Frame>
  );
}
