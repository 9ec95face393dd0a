/*
 * Lists the person's machines and lets an owner rename or remove them and connect a phone.
 * `Devices` binds the callbacks to a machine, and each `Device` keeps its own typed name, open
 * field and failure, so a failed rename shows in its own row. Removing is only passed up, to be
 * asked about there.
 */
import { useRef, useState } from "react";
import { string } from "../../../shared/read.ts";
import { useStore } from "../../app/store/store.ts";
import type { Machine } from "../entry/backups.ts";
import { useActing } from "../kit/acting.ts";
import { Button } from "../kit/Button.tsx";
import { Field } from "../kit/Field.tsx";
import { Icon } from "../kit/Icon.tsx";
import { useMember } from "../kit/page.ts";
import { ago, Group, Row } from "../kit/Settings.tsx";
import { SkeletonBar } from "../kit/Skeleton.tsx";
import { useWords } from "../kit/words.ts";
import styles from "./Pages.module.css";
import { PhoneLink } from "./PhoneLink.tsx";
import { Problem } from "./Problem.tsx";

interface DevicesProps {
  machines?: Machine[];
  /** Why there are none to be seen. */
  problem: string;
  onRename(machine: Machine, label: string): Promise<unknown>;
  onRemove(machine: Machine): void;
}

/** The person's computers and phones. */
export function Devices({ machines, problem, onRename, onRemove }: DevicesProps) {
  // Members see the list alone, without the buttons or the invitation.
  const owner = !useMember();
  // Without an origin there is nowhere to link to, and the note has the plain word instead.
  const [origin] = useStore(({ link }) => link.origin);
  const page = origin ? (
    <a href={`${origin}/connect`} target="_blank" rel="noreferrer">
      连接页
    </a>
  ) : (
    "连接页"
  );
  return (
    <Group
      title="管理设备"
      id="devices"
      note={<>移除只是从列表里去掉。要彻底不让某台设备再用，到网页的{page}里点「全部撤销」。</>}
    >
      {!machines && <Row title={problem || <SkeletonBar width="44%" />} />}
      {machines?.length === 0 && <Row title="还没有" />}
      {machines?.map((machine) => (
        <Device
          key={machine.machineId}
          machine={machine}
          owner={owner}
          onRename={(label) => onRename(machine, label)}
          onRemove={() => onRemove(machine)}
        />
      ))}
      {owner && <PhoneInvite />}
    </Group>
  );
}

interface DeviceProps {
  machine: Machine;
  owner: boolean;
  onRename(label: string): Promise<unknown>;
  onRemove(): void;
}

function Device({ machine, owner, onRename, onRemove }: DeviceProps) {
  const { machineId, label, kind, connected, lastHeartbeatAt } = machine;
  // The key holds the machine's id, so that each device has its own typed name.
  const [name, setName, forget] = useWords(`device ${machineId}`, label, string);
  const [renaming, setRenaming] = useState(false);
  // False at first, so no button takes the focus as the list appears. Once the name has been
  // edited, the button that comes back in place of the field takes it. A ref is enough, since no
  // render has to follow from it.
  const renamed = useRef(false);
  const { problem, act } = useActing();
  // Gives up the typed name, so that the field doesn't open with it next time.
  const end = () => {
    forget();
    setRenaming(false);
  };
  // Called by Enter and by leaving the field. An empty name is ignored on Enter, which keeps the
  // field open, but ends the renaming on blur.
  const rename = () => {
    const wanted = name.trim();
    // With the label "Mac", typing " Mac " is trimmed to the same name and ends here without a
    // request.
    if (!wanted || wanted === label) return end();
    const work = async () => {
      await onRename(wanted);
      // Reached only when the rename went through. After a failure the typed name is kept and the
      // field stays open, with the problem shown below it.
      forget(name);
    };
    void act(`rename ${wanted}`, work, () => setRenaming(false), "没改成");
  };
  return (
    <Row
      title={
        <span className={styles.named}>
          <Icon name={kind === "ios" ? "phone" : "monitor"} size={15} />
          {renaming ? (
            <Field
              autoFocus
              aria-label="设备的名字"
              value={name}
              onFocus={(event) => event.currentTarget.select()}
              onChange={({ target }) => setName(target.value)}
              onEnter={() => name.trim() && rename()}
              onBlur={rename}
              onEscape={end}
            />
          ) : (
            label
          )}
        </span>
      }
      note={
        problem ? (
          <Problem>{problem}</Problem>
        ) : (
          <>
            <i className={styles.dot} data-on={connected || undefined} />
            {kind === "ios" ? "iPhone" : "电脑"} ·{" "}
            {connected ? "当前在线" : `上次在线：${ago(lastHeartbeatAt)}`}
          </>
        )
      }
      tone={problem ? "warning" : undefined}
    >
      {owner && !renaming && (
        <span className={styles.shy}>
          <Button
            size={28}
            aria-description={label}
            // The field that just closed had the focus.
            autoFocus={renamed.current}
            onClick={() => {
              // Set before the field replaces this button, because the button is mounted anew when
              // the field closes and reads it then.
              renamed.current = true;
              setRenaming(true);
            }}
          >
            改名
          </Button>
          <Button size={28} aria-description={label} onClick={onRemove}>
            移除
          </Button>
        </span>
      )}
    </Row>
  );
}

/**
 * `PhoneLink` is mounted only while open, so its state starts afresh each time the person asks for
 * a code.
 */
function PhoneInvite() {
  const [open, setOpen] = useState(false);
  return (
    <>
      <Row title="连接手机" note="出一个二维码，用手机的相机扫一下">
        <Button size={28} onClick={() => setOpen(true)}>
          出二维码
        </Button>
      </Row>
      {open && <PhoneLink onClose={() => setOpen(false)} />}
    </>
  );
}
