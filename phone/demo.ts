/*
 * Builds the demo host for a phone by giving the general one two things: a script that answers
 * each message, and the approval cards of the scene. A message is sorted by its markers into a
 * reaction, a kickoff, a room message or plain talk, and the chosen script then writes its reply
 * at set times of the run. The cards depend on the scene alone, and most scenes have none.
 */
import { cleanUser, pass } from "../src/renderer/app/model/text.ts";
import { thisPage } from "../src/renderer/demo/desk.ts";
import { type SceneCard, vaultCard } from "../src/renderer/demo/device/approvals.ts";
import { demoHost } from "../src/renderer/demo/host.ts";
import { type Script, said } from "../src/renderer/demo/world/runs.ts";
import { echo, greet, onReaction } from "../src/renderer/demo/world/scripts/small-talk.ts";
import { names } from "../src/renderer/demo/world/seeds/names.ts";
import type { Host } from "../src/shared/channels.ts";

const explanation =
  "这是演示模式，我不会真的去做。连上云电脑之后，我会在自己的电脑上查资料、开网页，需要动你电脑上的东西时会先问你。";

/** A phone asks a room's members by name, or all of them; one only listens unless it is named. */
const speak =
  (text: string): Script =>
  (reply) => {
    const lines: Record<string, string> = {
      main: `我先接一下：「${text}」我记下了，会排进这周的日程里。`,
      analyst: `数据这块我来，「${text}」需要的表我今晚整理好发到群里。`,
      digest: text.includes(`@${names.digest}`) ? "记下了，明早的摘要里会有。" : pass,
    };
    // An agent without a line of its own still answers, by repeating the text.
    const answer = lines[reply.session.agentId] ?? `收到：「${text}」。`;
    // A pass is written at 900 without streaming; for other answers the time that stream returns
    // decides when the whole text is written, and the run ends 100 later.
    const out = answer === pass ? 900 : reply.stream(900, answer, 5);
    reply.at(out, () => reply.write(said(answer)));
    reply.end(out + 100);
  };

/**
 * The order matters: reactions and kickoffs are caught before the text is cleaned and echoed. A
 * message left with no text is spoken of as a file. The group marker may open any line, not just
 * the first.
 */
function answerTo(message: string): Script {
  const reaction = /^\[reaction: (\S+)/.exec(message)?.[1];
  if (reaction) return onReaction(reaction);
  if (message.startsWith("[halvex-kickoff]")) return greet;
  const text = cleanUser(message).text || "你发来的文件";
  return /^\[group: /m.test(message) ? speak(text) : echo(text, explanation);
}

/**
 * The given fields come last, so a card may override these defaults.
 */
const command = (more: Pick<SceneCard, "id" | "code"> & Partial<SceneCard>): SceneCard => ({
  command: "shell.run",
  category: "shell",
  title: "在你的电脑上运行命令",
  ...more,
});

/** The simulated world as a phone meets it. */
export function phoneDemo(scene: string, page = thisPage()): Host {
  return demoHost(scene, page, {
    answer: answerTo,
    cards(_, vault) {
      if (scene === "vault") return [{ ...vaultCard(vault), detail: "登录 Booking 查你下周的订单" }];
      if (scene === "local")
        return [command({ id: "ap1", code: "du -sh ~/Downloads/* | sort -rh | head -5" })];
      if (scene !== "chat") return [];
      // Ten minutes by the page's own clock, so a held clock governs the expiry too.
      const expiresAt = page.clock.now() + 600_000;
      const code = "ls -1 ~/Downloads | head -20";
      return [command({ id: "ap-g", sessionKey: "agent:gallery:main", code, expiresAt })];
    },
  });
}
