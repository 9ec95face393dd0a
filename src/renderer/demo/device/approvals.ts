import { toolName } from "../../../shared/local.ts";
import type { Approval, NodeStatus, VaultItem } from "../../../shared/records.ts";
import type { Desk, Members } from "../desk.ts";

const minute = 60_000;

const outcomes = {
  once: "allowed",
  always: "allowed",
  app: "allowed",
  turn: "turn",
  never: "never",
  deny: "denied",
} as const;

/** A card that waits in a scene from its start. */
export type SceneCard = Pick<Approval, "id" | "command" | "category" | "title"> & Partial<Approval>;

export const vaultCard = (items: readonly VaultItem[]): SceneCard => {
  const logins = items.filter(({ kind }) => kind === "login");
  return {
    id: "ap2",
    command: "vault.use",
    category: "vault",
    title: `把保险库里的信息填进 ${logins[0]?.site}`,
    detail: "登录这个网站，查下周的预订",
    mustAsk: true,
    candidates: logins.map(({ id, label, hint }) => ({ id, label, hint })),
  };
};

const localCards: SceneCard[] = [
  {
    id: "ap2",
    command: "screen.access",
    category: "screen",
    title: "使用「钉钉」「备忘录」",
    access: {
      apps: [
        { id: "com.alibaba.DingTalkMac", name: "钉钉" },
        { id: "com.apple.Notes", name: "备忘录" },
      ],
      reason: "去班级群里看老师今天布置的作业，整理成一条备忘录",
      history: false,
    },
    system: ["accessibility", "screenRecording"],
  },
  {
    id: "ap1",
    command: "shell.run",
    category: "shell",
    title: "在你的电脑上运行命令",
    code: "du -sh ~/Downloads/* | sort -rh | head -5",
    exec: true,
    pause: "自动审查觉得这条要你看一下（风险中）",
    remark: "The command reads the Downloads folder, but the user only asked about disk space in general.",
  },
];

const usual = (scene: string, vault: readonly VaultItem[]): SceneCard[] =>
  scene === "local" ? localCards : scene === "vault" ? [vaultCard(vault)] : [];

/** Approval cards of this Mac, the person's answers and what was made of them. */
export function createApprovals({ scene, clock, push }: Desk, vault: () => VaultItem[], cardsOf = usual) {
  const waiting = new Map<string, { card: Approval; decided(agreed: boolean): void }>();

  /** Whoever lets a card run out has not agreed. */
  const ask = (card: Approval): Promise<boolean> =>
    new Promise((decided) => {
      waiting.set(card.id, { card, decided });
      push("approval", card);
      clock.after(card.expiresAt - clock.now(), () => decided(false));
    });

  clock.after(900, () => {
    if (scene === "local") push("node", "online" satisfies NodeStatus);
    for (const card of cardsOf(scene, vault()))
      void ask({
        sessionKey: "agent:main:main",
        mustAsk: false,
        expiresAt: clock.now() + 2 * minute,
        ...card,
      });
  });

  const members: Members<"decide"> = {
    decide(id, { decision }) {
      const asked = waiting.get(id);
      if (!asked) return;
      waiting.delete(id);
      const { sessionKey, command, category, title, exec } = asked.card;
      const outcome = outcomes[decision] ?? "denied";
      // What the gateway asked, each window writes down itself.
      const what = outcome === "never" ? toolName(command) : title;
      if (!exec) push("trail", { id, sessionKey, command, category, outcome, title: what, at: clock.now() });
      asked.decided(outcome === "allowed" || outcome === "turn");
    },
  };
  return { members, ask };
}
