import { useCallback, useEffect, useState } from "react";
import { useActing } from "../../../src/renderer/ui/entry/acting.ts";
import {
  type Backup,
  type Machine,
  readBackups,
  readMachines,
  renameMachine,
} from "../../../src/renderer/ui/entry/backups.ts";
import { Button } from "../../../src/renderer/ui/kit/Button.tsx";
import { Group, Row, when } from "../../../src/renderer/ui/kit/Settings.tsx";
import { useStore } from "../../store/store.ts";
import { backupName } from "./backup-name.ts";
import { type Asking, ComputerQuestion } from "./ComputerQuestion.tsx";
import { Device } from "./Device.tsx";
import styles from "./Settings.module.css";
import { ThisDevice } from "./ThisDevice.tsx";

const states = {
  running: "醒着",
  asleep: "在休息，发消息会叫醒它",
  preparing: "正在醒来…",
  unknown: "看不到状态",
};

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
        .then((answer) => setMachines(readMachines(answer)))
        .catch(() => setMachines((before = []) => before)),
    [host],
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: what could not be read may be there with the link
  useEffect(() => {
    void readDevices();
    if (!member)
      void host
        .session("/session/backups")
        .then((answer) => setBackups(readBackups(answer)))
        .catch(() => setBackups((before = []) => before));
  }, [host, member, ready, readDevices]);
  /** In place of a list that has no entries, as far as is known. */
  const without = (list: unknown, none: string) => (ready ? (list ? none : "正在读取…") : "连上后才能看");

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
          <Row title={without(machines, "还没有")} />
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
            <Row title={without(backups, "还没有备份，或者云端还不支持")} />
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
        <ComputerQuestion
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
