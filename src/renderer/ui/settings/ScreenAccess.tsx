import { useState } from "react";
import { isTerminal } from "../../../shared/local.ts";
import type { LocalSettings, ScreenGrant } from "../../../shared/records.ts";
import { useOps, useStore } from "../../app/store/store.ts";
import { useRemote } from "../../app/surroundings/remote.ts";
import { useActing } from "../kit/acting.ts";
import { Button } from "../kit/Button.tsx";
import { Group, Row } from "../kit/Settings.tsx";
import styles from "./Pages.module.css";
import { Problem } from "./Problem.tsx";

type Apps = LocalSettings["readApps"];

const systemRows = [
  { id: "accessibility", name: "辅助功能", note: "读 app 窗口里的文字和按钮、帮你点" },
  { id: "screenRecording", name: "屏幕录制", note: "截屏、认图里的字" },
] as const;

/** What macOS lets the screen helper do; not there without the helper. */
export function SystemAccess() {
  const { host } = useOps();
  const { data: access, error } = useRemote("screen access", () => host.screenAccess(), {
    persist: false,
    every: 3000,
  });
  if (access === null || (!access && error)) return null;
  const whole = access?.accessibility && access.screenRecording;
  return (
    <Group
      title="macOS 授权"
      id="system"
      note="开在「Halvex Bot Computer Use」上，不是 Halvex Bot。缺的时候 Bot 第一次要用也会在对话里提醒你。"
    >
      {!access || whole ? (
        <Row title="辅助功能、屏幕录制" note={whole && "读窗口、点按钮，截屏和认图里的字"}>
          <span className={styles.value}>{whole ? "都已开" : "正在查…"}</span>
        </Row>
      ) : (
        systemRows.map(({ id, name, note }) => (
          <Row key={id} title={name} note={note}>
            {access[id] ? (
              <span className={styles.value}>已开</span>
            ) : (
              <Button size={28} onClick={() => void host.screenGrant(id)}>
                去打开
              </Button>
            )}
          </Row>
        ))
      )}
    </Group>
  );
}

/** The apps that a Bot may use right now. */
export function LiveGrants() {
  const [bots, { host }] = useStore((state) => state.bots);
  const { data: seen, reload } = useRemote(
    "screen grants",
    async () => ({ grants: await host.screenGrants(), now: Date.now() }),
    { persist: false, every: 15_000 },
  );
  const { problem, beside } = useActing();
  const live = seen?.grants.filter(({ until }) => until > seen.now) ?? [];
  if (!seen || live.length === 0) return null;
  const take = ({ agentId, app }: ScreenGrant) =>
    beside(
      async () => {
        await host.screenRevoke(agentId, app);
        await reload();
      },
      undefined,
      "没收回",
    );
  return (
    <Group
      title="现在允许的 App"
      id="live-apps"
      note={
        problem ? (
          <Problem>{problem}</Problem>
        ) : (
          "在对话里点了「允许」的 App，30 分钟没用就自动失效。收回后 Bot 再用会重新问你。"
        )
      }
    >
      {live.map((grant) => (
        <Row
          key={`${grant.agentId} ${grant.app}`}
          title={grant.name}
          note={`${bots.find(({ id }) => id === grant.agentId)?.name ?? grant.agentId} · 还剩 ${Math.ceil((grant.until - seen.now) / 60_000)} 分钟`}
        >
          <Button size={28} aria-description={grant.name} onClick={() => void take(grant)}>
            收回
          </Button>
        </Row>
      ))}
    </Group>
  );
}

const noteOf = (app: Apps[number]) =>
  [app.id !== app.name && app.id, isTerminal(app) && "Bot 能在里面运行命令"].filter(Boolean).join(" · ");

/** The apps that every Bot may always read and use. */
export function AlwaysApps({
  apps,
  onChange,
}: {
  apps: Apps;
  onChange(edit: (now: Apps) => Apps): Promise<void>;
}) {
  const { host } = useOps();
  const { problem, beside } = useActing();
  const without = (all: Apps, app: Apps[number]) => all.filter(({ id }) => id !== app.id);
  const keep = (edit: (now: Apps) => Apps) => void beside(() => onChange(edit), undefined, "没改成");
  /** Null once the person is done. */
  const [running, setRunning] = useState<Apps | null>();
  const offered = running?.filter(({ id }) => !apps.some((app) => app.id === id));
  return (
    <Group
      title="始终允许的 App"
      id="always-apps"
      note={
        problem ? (
          <Problem>{problem}</Problem>
        ) : (
          "Bot 读和操作这些 App 不再弹授权卡。读聊天记录要往上翻时，会接管屏幕几秒：别的窗口先收起来，翻完放回原样。接管整个屏幕和截全屏仍会单独问。"
        )
      }
    >
      {apps.map((app) => (
        <Row key={app.id} title={app.name} note={noteOf(app)}>
          <Button size={28} aria-description={app.name} onClick={() => keep((now) => without(now, app))}>
            移除
          </Button>
        </Row>
      ))}
      {!offered && (
        <Row title={apps.length === 0 && <span className={styles.value}>还没有</span>}>
          <Button
            size={28}
            autoFocus={running === null}
            onClick={() => host.screenApps().then(setRunning, () => setRunning([]))}
          >
            添加
          </Button>
        </Row>
      )}
      {offered?.map((app) => (
        <Row key={app.id} title={app.name} note={noteOf(app)}>
          <Button
            size={28}
            aria-description={app.name}
            onClick={() => keep((now) => [...without(now, app), app])}
          >
            加入
          </Button>
        </Row>
      ))}
      {offered?.length === 0 && <Row title={<span className={styles.value}>没有别的开着的 App 了</span>} />}
      {offered && (
        <Row title="">
          <Button size={28} autoFocus onClick={() => setRunning(null)}>
            完成
          </Button>
        </Row>
      )}
    </Group>
  );
}
