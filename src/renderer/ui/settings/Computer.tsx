import { type ReactNode, useEffect, useState } from "react";
import type { HostAction, LocalSettings } from "../../../shared/records.ts";
import { messageOf } from "../../../shared/scrub.ts";
import type { CloudStatus } from "../../app/store/state.ts";
import { useStore } from "../../app/store/store.ts";
import { gatewayBack } from "../../app/surroundings/gateway.ts";
import { useRemote } from "../../app/surroundings/remote.ts";
import { type Backup, backupLabel, type Machine, readBackups, readMachines } from "../entry/backups.ts";
import { Button } from "../kit/Button.tsx";
import { Confirm } from "../kit/Confirm.tsx";
import { intoView } from "../kit/into-view.ts";
import { macAbilities } from "../kit/mac.ts";
import { usePhone } from "../kit/page.ts";
import { Choice, Group, Row, Switch, when } from "../kit/Settings.tsx";
import { SkeletonBar } from "../kit/Skeleton.tsx";
import { Devices } from "./Devices.tsx";
import { useHost } from "./gateway-place.ts";
import styles from "./Pages.module.css";
import { Place } from "./Place.tsx";

const executions = [
  { value: "ask", label: "每次询问" },
  { value: "always", label: "始终允许" },
  { value: "never", label: "从不允许" },
];

const cloudText: Record<CloudStatus["state"], string> = {
  running: "醒着",
  asleep: "在休息，发消息就会叫醒",
  preparing: "正在醒来…",
  unknown: "看不到状态",
};

const wakingEvery = 3000;

type Asked = { kind: "reset" } | { kind: "rollback"; backup: Backup } | { kind: "remove"; machine: Machine };

/** Where the Bots run, and on which machines the person is. */
export function Computer() {
  const [{ limited, local, cloud }, store] = useStore(({ link, cloud }) => ({
    limited: link.access === "limited",
    local: link.place === "local",
    cloud,
  }));
  const { host } = store;
  const [status, setStatus] = useHost(host);
  const [settings, setSettings] = useState<LocalSettings>();
  const [asked, setAsked] = useState<Asked>();
  const [busy, setBusy] = useState("");
  const [note, setNote] = useState({ text: "", wrong: false });
  const fail = (error: unknown) => setNote({ text: messageOf(error), wrong: true });
  const machines = useRemote(
    `machines:${local}`,
    async () => readMachines(await host.session("/session/machines")),
    { persist: false },
  );
  const backups = useRemote(
    limited || local ? undefined : "backups",
    async () => readBackups(await host.session("/session/backups")),
    { persist: false },
  );

  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each place
  useEffect(() => {
    host.local().then(setSettings, () => {});
    void store.loadCloud();
  }, [local]);

  const { reload } = backups;
  useEffect(
    () =>
      gatewayBack.subscribe(() => {
        void store.loadCloud();
        // A computer that was taken back has one backup more.
        void reload();
      }),
    [store, reload],
  );

  // It was started anew, or wakes: that takes half a minute.
  const waking = cloud.state === "preparing";
  useEffect(() => {
    if (!waking) return;
    const timer = setInterval(() => void store.loadCloud(), wakingEvery);
    return () => clearInterval(timer);
  }, [waking, store]);

  /** One thing at a time; what came of it stands under the page. */
  const act = async (name: string, work: () => Promise<unknown>, done = ""): Promise<boolean> => {
    setBusy(name);
    setNote({ text: "", wrong: false });
    try {
      await work();
      setNote({ text: done, wrong: false });
      setAsked(undefined);
      return true;
    } catch (error) {
      fail(error);
      return false;
    } finally {
      setBusy("");
    }
  };
  const ask = (next: Asked) => {
    setNote({ text: "", wrong: false });
    setAsked(next);
  };
  const onHost = (action: HostAction) =>
    void act(action, async () => setStatus(await host.hostAction(action)));

  const phone = usePhone();
  const outdated = Boolean(cloud.image && cloud.latest && cloud.image !== cloud.latest);

  return (
    <>
      <Place status={status} onStatus={setStatus} />
      {!phone && (
        <Group
          title="你的电脑"
          id="this-mac"
          note={!macAbilities && "目前只有 Mac 能让 Bot 用这台电脑上的东西。"}
        >
          <Row
            title="在这台电脑上执行"
            note="Bot 要在这台电脑上打开文件、运行命令时怎么办。能用哪些在「权限」里开关。"
          >
            {settings && (
              <Choice
                label="在这台电脑上执行"
                value={settings.execution}
                options={executions}
                onChange={(execution) =>
                  void host
                    .setLocal({ execution: execution as LocalSettings["execution"] })
                    .then(setSettings, fail)
                }
              />
            )}
          </Row>
        </Group>
      )}
      <Devices
        machines={machines.data}
        problem={machines.error}
        owner={!limited}
        onRename={({ machineId }, label) =>
          act("rename", async () => {
            await host.session(`/session/machines/${encodeURIComponent(machineId)}`, {
              method: "PATCH",
              body: { label },
            });
            await machines.reload();
          })
        }
        onRemove={(machine) => ask({ kind: "remove", machine })}
      />
      {local ? (
        <Group title="这台 Mac 上的 Bot" id="computer">
          <Row
            title="现在"
            note={cloud.vezuzido && `Bot 引擎 ${cloud.vezuzido}`}
            tone={status && !status.running && !status.step ? "warning" : undefined}
          >
            <span className={styles.value}>
              {status ? (status.step ?? (status.running ? "运行中" : "没在运行")) : "…"}
            </span>
            {!limited && (
              <Button size={28} disabled={busy !== ""} onClick={() => onHost("restart")}>
                {busy === "restart" ? "正在重启…" : "重启"}
              </Button>
            )}
          </Row>
          <Row title="保持唤醒" note="Bot 在后台干活时不让 Mac 自己睡着。合上屏幕还是会睡。">
            <Switch
              label="保持唤醒"
              checked={status?.awake === true}
              disabled={!status || busy !== ""}
              onChange={(on) => onHost(on ? "awake" : "sleep")}
            />
          </Row>
          <Row
            title="数据"
            note="对话、文件、技能和设置都在这台 Mac 上，不备份到云端，跟着时间机器一起备份。"
          >
            <Button size={28} onClick={() => onHost("reveal")}>
              在访达中显示
            </Button>
          </Row>
        </Group>
      ) : (
        <Group title="云电脑" id="computer">
          <Row
            title="现在"
            note={[cloud.vezuzido && `Bot 引擎 ${cloud.vezuzido}`, cloud.image && `镜像 ${cloud.image}`]
              .filter(Boolean)
              .join(" · ")}
          >
            <span className={styles.value}>{cloudText[cloud.state]}</span>
          </Row>
          {!limited && (
            <>
              <Row
                title="更新云电脑"
                note={
                  outdated
                    ? "有新版本。文件和登录都会保留，所有 Bot 一起更新。"
                    : "已是最新版本。也可以重启一次，文件和登录都会保留。"
                }
              >
                <Button
                  size={28}
                  disabled={busy !== ""}
                  onClick={() =>
                    void act("update", () => store.restartCloud("update"), "正在更新，半分钟左右会重新连上。")
                  }
                >
                  {busy === "update" ? "正在更新…" : outdated ? "更新" : "重启"}
                </Button>
              </Row>
              <Row title="重置云电脑" note="电脑卡住时用。回到最近一次备份，之后的改动会丢掉。">
                <Button size={28} tone="danger" onClick={() => ask({ kind: "reset" })}>
                  重置
                </Button>
              </Row>
            </>
          )}
        </Group>
      )}
      {!limited && !local && (
        <Backups
          backups={backups.data}
          problem={backups.error}
          onRestore={(backup) => ask({ kind: "rollback", backup })}
        />
      )}
      {note.text && (
        <p
          key={note.text}
          ref={intoView}
          className={styles.said}
          data-wrong={note.wrong || undefined}
          role="status"
        >
          {note.text}
        </p>
      )}
      {asked && (
        <Question
          asked={asked}
          busy={busy !== ""}
          problem={note.text}
          onCancel={() => setAsked(undefined)}
          onReset={() =>
            void act("reset", () => store.restartCloud("reset"), "正在重置，半分钟左右会重新连上。")
          }
          onRollback={({ id }) =>
            void act(
              "rollback",
              () =>
                host.session(`/session/restart?mode=reset&backup=${encodeURIComponent(id)}`, {
                  method: "POST",
                }),
              "正在恢复，十几秒后会重新连上。",
            )
          }
          onRemove={({ machineId }) =>
            void act("remove", async () => {
              await host.session(`/session/machines/${encodeURIComponent(machineId)}`, { method: "DELETE" });
              await machines.reload();
            })
          }
        />
      )}
    </>
  );
}

const megabytes = (size: number) => `${(size / 1024 / 1024).toFixed(1)} MB`;

interface BackupsProps {
  backups?: Backup[];
  /** Why there are none to be seen. */
  problem: string;
  onRestore(backup: Backup): void;
}

function Backups({ backups, problem, onRestore }: BackupsProps) {
  return (
    <Group
      title="备份"
      id="backups"
      note="恢复会换掉所有 Bot 的对话、文件、技能和设置；连接的应用和设备列表不变。"
    >
      {!backups && <Row title={problem || <SkeletonBar width="44%" />} />}
      {backups?.length === 0 && <Row title="还没有备份" />}
      {backups?.map((backup) => (
        <Row
          key={backup.id}
          title={backupLabel(backup)}
          note={[when(backup.savedAt), backup.size > 0 && megabytes(backup.size)].filter(Boolean).join(" · ")}
        >
          {backup.kind === "latest" ? (
            <span className={styles.value}>正在用</span>
          ) : (
            <Button size={28} onClick={() => onRestore(backup)}>
              恢复
            </Button>
          )}
        </Row>
      ))}
    </Group>
  );
}

interface QuestionProps {
  asked: Asked;
  busy: boolean;
  /** Why the last try failed. */
  problem: string;
  onCancel(): void;
  onReset(): void;
  onRollback(backup: Backup): void;
  onRemove(machine: Machine): void;
}

function Question({ asked, busy, problem, onCancel, onReset, onRollback, onRemove }: QuestionProps) {
  const shared = { busy, onCancel };
  const words = (text: string): ReactNode => (
    <>
      {text}
      {problem && <p role="alert">{problem}</p>}
    </>
  );
  switch (asked.kind) {
    case "reset":
      return (
        <Confirm title="重置云电脑？" action="重置" danger onConfirm={onReset} {...shared}>
          {words("会回到最近一次备份，之后的改动会丢掉，所有 Bot 一起受影响。")}
        </Confirm>
      );
    case "rollback":
      return (
        <Confirm
          title={`恢复到「${backupLabel(asked.backup)}」？`}
          action="恢复"
          onConfirm={() => onRollback(asked.backup)}
          {...shared}
        >
          {words(
            "所有 Bot 的对话、文件和设置都会换成那时的，之后还能再恢复回来。如果那份备份早于这台设备第一次连接，这台设备要重新登录。",
          )}
        </Confirm>
      );
    case "remove":
      return (
        <Confirm
          title={`移除「${asked.machine.label}」？`}
          action="移除"
          danger
          onConfirm={() => onRemove(asked.machine)}
          {...shared}
        >
          {words("只是从列表里去掉。")}
        </Confirm>
      );
  }
}
