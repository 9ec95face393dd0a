import { useRef, useState } from "react";
import type { Machine } from "../entry/backups.ts";
import { Button } from "../kit/Button.tsx";
import { Field } from "../kit/Field.tsx";
import { Icon } from "../kit/Icon.tsx";
import { ago, Group, Row } from "../kit/Settings.tsx";
import { SkeletonBar } from "../kit/Skeleton.tsx";
import styles from "./Pages.module.css";
import { PhoneLink } from "./PhoneLink.tsx";

interface DevicesProps {
  machines?: Machine[];
  /** Why there are none to be seen. */
  problem: string;
  owner: boolean;
  onRename(machine: Machine, label: string): Promise<unknown>;
  onRemove(machine: Machine): void;
}

/** The person's computers and phones. */
export function Devices({ machines, problem, owner, onRename, onRemove }: DevicesProps) {
  const [renaming, setRenaming] = useState<{ id: string; label: string }>();
  const last = useRef("");
  const saving = useRef(false);
  const rename = async (machine: Machine, label: string) => {
    if (saving.current) return;
    saving.current = true;
    if (label.trim() && label.trim() !== machine.label) await onRename(machine, label.trim());
    saving.current = false;
    setRenaming((now) => (now?.id === machine.machineId ? undefined : now));
  };
  return (
    <Group
      title="管理设备"
      id="devices"
      note="移除只是从列表里去掉。要彻底不让某台设备再用，到网页的连接页里点「全部撤销」。"
    >
      {!machines && <Row title={problem || <SkeletonBar width="44%" />} />}
      {machines?.length === 0 && <Row title="还没有" />}
      {machines?.map((machine) => {
        const { machineId, label, kind, connected, lastHeartbeatAt } = machine;
        const edited = renaming?.id === machineId ? renaming : undefined;
        return (
          <Row
            key={machineId}
            title={
              <span className={styles.named}>
                <Icon name={kind === "ios" ? "phone" : "monitor"} size={15} />
                {edited ? (
                  <Field
                    autoFocus
                    aria-label="设备的名字"
                    value={edited.label}
                    onFocus={(event) => event.currentTarget.select()}
                    onChange={({ target }) => setRenaming({ id: machineId, label: target.value })}
                    onEnter={() => edited.label.trim() && void rename(machine, edited.label)}
                    onBlur={() => void rename(machine, edited.label)}
                    onEscape={() => setRenaming(undefined)}
                  />
                ) : (
                  label
                )}
              </span>
            }
            note={
              <>
                <i className={styles.dot} data-on={connected || undefined} />
                {kind === "ios" ? "iPhone" : "电脑"} ·{" "}
                {connected ? "当前在线" : `上次在线：${ago(lastHeartbeatAt)}`}
              </>
            }
          >
            {owner && !edited && (
              <span className={styles.shy}>
                <Button
                  size={28}
                  // The field that just closed had the focus.
                  autoFocus={last.current === machineId}
                  onClick={() => {
                    last.current = machineId;
                    setRenaming({ id: machineId, label });
                  }}
                >
                  改名
                </Button>
                <Button size={28} onClick={() => onRemove(machine)}>
                  移除
                </Button>
              </span>
            )}
          </Row>
        );
      })}
      {owner && <PhoneInvite />}
    </Group>
  );
}

export function PhoneInvite() {
  const [open, setOpen] = useState(false);
  return (
    <>
      <Row title="连接手机" note="出一个二维码，在手机 Halvex Bot 的设置里点「扫码连接电脑」扫一下">
        <Button size={28} onClick={() => setOpen(true)}>
          出二维码
        </Button>
      </Row>
      {open && <PhoneLink onClose={() => setOpen(false)} />}
    </>
  );
}
