import { type ReactNode, useCallback, useEffect, useState } from "react";
import { type Acting, useActing } from "../../../src/renderer/ui/entry/acting.ts";
import {
  type Backup,
  type Machine,
  readBackups,
  readMachines,
  removeMachine,
  renameMachine,
  restoreBackup,
} from "../../../src/renderer/ui/entry/backups.ts";
import { Button } from "../../../src/renderer/ui/kit/Button.tsx";
import { Confirm } from "../../../src/renderer/ui/kit/Confirm.tsx";
import { Field } from "../../../src/renderer/ui/kit/Field.tsx";
import { composing } from "../../../src/renderer/ui/kit/keyboard.ts";
import { onMac } from "../../../src/renderer/ui/kit/mac.ts";
import { usePhone } from "../../../src/renderer/ui/kit/page.ts";
import { ago, Choice, Group, Row, when } from "../../../src/renderer/ui/kit/Settings.tsx";
import type { LocalSettings } from "../../../src/shared/records.ts";
import { dayText, weekdayText } from "../../../src/shared/times.ts";
import { useOps, useStore } from "../../store/store.ts";
import styles from "./Settings.module.css";

type Asking =
  { kind: "reset" | "unpair" } | { kind: "rollback"; backup: Backup } | { kind: "remove"; machine: Machine };

const states = {
  running: "醒着",
  asleep: "在休息，发消息会叫醒它",
  preparing: "正在醒来…",
  unknown: "看不到状态",
};

const names: Readonly<Record<string, string>> = {
  latest: "现在的样子",
  previous: "上一次备份",
  undo: "回到以前之前的样子",
};

export function backupName({ kind, savedAt }: Pick<Backup, "kind" | "savedAt">): string {
  if (Object.hasOwn(names, kind)) return names[kind]!;
  return `${dayText(savedAt)} ${weekdayText(savedAt)} 最后的样子`;
}

/** The devices, the computer that the Bots live on, and the way out. */
export function Computer() {
  const [{ cloud, ready, member }, store] = useStore(({ cloud, link }) => ({
    cloud,
    ready: link.phase === "ready",
    member: link.access === "limited",
  }));
  const { host } = store;
  const [machines, setMachines] = useState<Machine[]>();
  const [backups, setBackups] = useState<Backup[]>();
  const [asking, setAsking] = useState<Asking>();
  const { busy, note, act, clear } = useActing(() => setAsking(undefined));
  const ask = (next?: Asking) => {
    clear();
    setAsking(next);
  };

  const readDevices = useCallback(
    () =>
      host
        .session("/session/machines")
        .then(readMachines, () => [])
        .then(setMachines),
    [host],
  );
  useEffect(() => {
    void readDevices();
    if (!member)
      void host
        .session("/session/backups")
        .then(readBackups, () => [])
        .then(setBackups);
  }, [host, member, readDevices]);

  const newer = cloud.latest !== undefined && cloud.image !== undefined && cloud.latest !== cloud.image;
  const about = [cloud.vezuzido && `VezuZido ${cloud.vezuzido}`, cloud.image && `镜像 ${cloud.image}`];
  return (
    <>
      <ThisDevice />
      <Group
        title="你的设备"
        id="devices"
        note="连过这台云电脑的电脑和手机。移除只是从列表里去掉，要彻底不让它用，到网页的连接页里点「全部撤销」。"
      >
        {machines?.length ? (
          machines.map((machine) => (
            <Device
              key={machine.machineId}
              machine={machine}
              owner={!member}
              onRename={(label) =>
                act("rename", async () => {
                  await renameMachine(host, machine, label);
                  await readDevices();
                })
              }
              onRemove={() => ask({ kind: "remove", machine })}
            />
          ))
        ) : (
          <Row title={machines ? "还没有" : "正在读取…"} />
        )}
      </Group>
      <Group title="Bot 的电脑" id="computer" note="所有 Bot 共用这一台云电脑。">
        <Row title={states[cloud.state]} note={about.filter(Boolean).join(" · ")}>
          {!member && (
            <Button
              size={36}
              disabled={busy !== ""}
              onClick={() =>
                void act("update", () => store.restartCloud("update"), "正在更新，半分钟左右会重新连上。")
              }
            >
              {busy === "update" ? "正在更新…" : newer ? "更新" : "重启"}
            </Button>
          )}
        </Row>
        {newer && <Row title="有新版本" note="更新会保留文件和登录，所有 Bot 一起更新。" />}
        {!member && (
          <Row title="重置它的电脑" note="回到最近一次备份（最多十分钟前）的样子。" tone="danger">
            <Button size={36} tone="danger" onClick={() => ask({ kind: "reset" })}>
              重置…
            </Button>
          </Row>
        )}
      </Group>
      {!member && (
        <Group
          title="回到以前的样子"
          id="backups"
          note="换掉的是所有 Bot 的全部状态：对话、文件、技能、设置。连接的应用令牌和这里的设备列表不跟着回去。"
        >
          {backups?.length ? (
            backups.map((backup) => (
              <Row
                key={backup.id}
                title={backupName(backup)}
                note={[
                  when(backup.savedAt),
                  backup.size > 0 && `${(backup.size / 1024 / 1024).toFixed(1)} MB`,
                ]
                  .filter(Boolean)
                  .join(" · ")}
              >
                {backup.kind === "latest" ? (
                  <span className={styles.value}>正在用</span>
                ) : (
                  <Button size={36} onClick={() => ask({ kind: "rollback", backup })}>
                    回到这时
                  </Button>
                )}
              </Row>
            ))
          ) : (
            <Row title={backups ? "还没有备份，或者云端还不支持" : "正在读取…"} />
          )}
        </Group>
      )}
      <Group title="连接" id="connection">
        <Row title={ready ? "已连接" : "没连上"} note={member && "你是成员，建 Bot、改设置这类事要主人来做"}>
          <Button size={36} onClick={() => ask({ kind: "unpair" })}>
            断开连接
          </Button>
        </Row>
      </Group>
      {note.text && (
        <p className={styles.told} role="status">
          {note.text}
        </p>
      )}
      {asking && (
        <Ask
          asking={asking}
          busy={busy !== ""}
          note={note.text}
          act={act}
          again={readDevices}
          onCancel={() => ask(undefined)}
        />
      )}
    </>
  );
}

interface AskProps {
  asking: Asking;
  busy: boolean;
  /** Why the last try failed. */
  note: string;
  act: Acting["act"];
  again(): Promise<void>;
  onCancel(): void;
}

/** Asks before what can't be taken back at once. */
function Ask({ asking, busy, note, act, again, onCancel }: AskProps): ReactNode {
  const store = useOps();
  const { host } = store;
  const dialog = (title: string, action: string, onConfirm: () => void, text = "") => (
    <Confirm
      title={title}
      action={action}
      back="算了"
      danger
      busy={busy}
      onCancel={onCancel}
      onConfirm={onConfirm}
    >
      {text}
      {note && <p role="alert">{note}</p>}
    </Confirm>
  );
  switch (asking.kind) {
    case "reset":
      return dialog(
        "回到最近一次备份的样子？",
        "重置",
        () => void act("reset", () => store.restartCloud("reset"), "正在重置，半分钟左右会重新连上。"),
        "之后的改动会丢掉，所有 Bot 一起受影响。",
      );
    case "rollback": {
      const { backup } = asking;
      return dialog(
        `回到「${backupName(backup)}」？`,
        "回到那时",
        () =>
          void act("rollback", () => restoreBackup(host, backup), "正在回到那时的样子，十几秒后会重新连上。"),
        "所有 Bot 的对话、文件、设置都会换成那时的。早于这台设备连接时间的备份会让它需要重新连一次。之后还能再回来。",
      );
    }
    case "remove": {
      const { machine } = asking;
      return dialog(
        `把「${machine.label}」从列表里移除？`,
        "移除",
        () =>
          void act("remove", async () => {
            await removeMachine(host, machine);
            await again();
          }),
      );
    }
    case "unpair":
      return dialog(
        "断开后要重新连一次。",
        "断开",
        () => void host.unpair(),
        "云电脑上的 Bot 和对话都还在。",
      );
  }
}

interface DeviceProps {
  machine: Machine;
  owner: boolean;
  onRename(label: string): Promise<void>;
  onRemove(): void;
}

function Device({ machine, owner, onRename, onRemove }: DeviceProps) {
  const { kind, label, connected, lastHeartbeatAt } = machine;
  const [typed, setTyped] = useState<string>();
  if (typed !== undefined) {
    const save = () => {
      if (typed.trim()) void onRename(typed.trim()).then(() => setTyped(undefined));
    };
    return (
      <Row
        title={
          <Field
            autoFocus
            className={styles.wide}
            aria-label="设备的名字"
            value={typed}
            onChange={({ target }) => setTyped(target.value)}
            onEnter={save}
            onKeyDown={(event) => {
              if (event.key !== "Escape" || composing(event)) return;
              event.stopPropagation();
              setTyped(undefined);
            }}
          />
        }
      >
        <Button size={36} disabled={!typed.trim()} onClick={save}>
          存
        </Button>
      </Row>
    );
  }
  return (
    <Row
      title={`${kind === "ios" ? "▯" : "▭"} ${label}`}
      note={
        <span className={styles.online} data-on={connected || undefined}>
          {connected ? "在线" : `最后在线 ${ago(lastHeartbeatAt)}`}
        </span>
      }
    >
      {owner && (
        <>
          <Button size={36} onClick={() => setTyped(label)}>
            改名
          </Button>
          <Button size={36} tone="bare" onClick={onRemove}>
            移除
          </Button>
        </>
      )}
    </Row>
  );
}

const executions = [
  { value: "ask", label: "每次询问" },
  { value: "always", label: "始终允许" },
  { value: "never", label: "从不允许" },
];

/** What Bots may do on this device. */
function ThisDevice() {
  const { host } = useOps();
  const phone = usePhone();
  const [local, setLocal] = useState<LocalSettings>();
  useEffect(() => {
    if (!phone) void host.local().then(setLocal, () => {});
  }, [host, phone]);
  const note = onMac
    ? "这台 Mac 上的日历、提醒事项、命令行这些，Bot 要用时会先在对话里问你。具体哪些能用在「权限」里开关。"
    : phone
      ? "手机上不让 Bot 碰本机的东西。日历、命令行、保险库这些在你的 Mac 上用，开关也在 Mac 的设置里。"
      : "Bot 用你电脑上的东西，目前只在 Mac 上可以。";
  return (
    <Group title="你的电脑" id="this-mac" note={note}>
      {local && (
        <Row title="在这台电脑上执行" note="Bot 想在这台电脑上打开文件、运行命令时怎么办">
          <Choice
            label="在这台电脑上执行"
            value={local.execution}
            options={executions}
            onChange={(value) =>
              void host.setLocal({ execution: value as LocalSettings["execution"] }).then(setLocal, () => {})
            }
          />
        </Row>
      )}
    </Group>
  );
}
