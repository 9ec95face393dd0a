import { useEffect, useState } from "react";
import { messageOf } from "../../../shared/scrub.ts";
import { type ConnectorAccount, connected, loadDirectory } from "../../app/connectors.ts";
import { type McpCard as Mcp, mcpSlug } from "../../app/model/cards.ts";
import { writeServer } from "../../app/servers.ts";
import { useRemote } from "../../app/surroundings/remote.ts";
import { thisPage } from "../../app/surroundings/surroundings.ts";
import { Button } from "../kit/Button.tsx";
import { useMember, usePage } from "../kit/page.ts";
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

/** Connects a server whose tools the Bots can use. */
export function McpCard({ card }: CardProps<"mcp">) {
  const { host } = usePage();
  const member = useMember();
  const [phase, setPhase] = useState<"idle" | "busy" | "waiting" | "done">("idle");
  const [note, setNote] = useState("");
  const waiting = phase === "waiting";
  const settled = useSettled();
  const { data, reload } = useRemote("connectors", () => loadDirectory(host), {
    every: waiting ? lookMs : undefined,
  });
  const known =
    phase === "busy" || phase === "done" ? undefined : connectionFor(card, data?.connections ?? []);

  useEffect(() => {
    if (!known) return;
    setPhase("done");
    setNote(`已连接${accountText(known.account)}`);
  }, [known]);

  async function connect() {
    setPhase("busy");
    setNote("浏览器里登录一下，登完会自动回来。");
    try {
      const { state, id, url, account, tools } = await host.mcpLogin({ url: card.url, name: card.name });
      if (state === "waiting") {
        setPhase("waiting");
        setNote("在浏览器里登录完就好，连上后 Bot 会自己告诉你。");
        return;
      }
      if (state === "open") await writeServer({ host, clock: thisPage.clock }, { id, url: url || card.url });
      setPhase("done");
      setNote(
        state === "open"
          ? "连上了，它不用登录"
          : `连上了${tools ? `，${tools} 个工具` : ""}${accountText(account)}`,
      );
      reload();
    } catch (error) {
      setPhase("idle");
      setNote(messageOf(error));
    }
  }

  function passed() {
    setPhase("done");
    setNote("登好了，Bot 会自己接着做");
  }

  const said = note || card.reason;
  return (
    <Frame label={`连接 ${card.name}`}>
      <Head
        mark="plug"
        title={`连接 ${card.name}`}
        note={
          said ? (
            <>
              {said}
              <br />
              {new URL(card.url).host}
            </>
          ) : (
            new URL(card.url).href
          )
        }
      >
        {waiting ? (
          <Button tone="main" onClick={passed}>
            登好了
          </Button>
        ) : (
          <Button tone="main" disabled={phase !== "idle" || member} early={!settled} onClick={connect}>
            {phase === "done"
              ? "已连接"
              : phase === "busy"
                ? "正在登录…"
                : member
                  ? "要主人来连"
                  : "登录并连接"}
          </Button>
        )}
      </Head>
    </Frame>
  );
}
