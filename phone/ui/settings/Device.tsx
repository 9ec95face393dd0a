/*
 * Shows one device as a row, which turns into a name field while the owner renames it. Saving goes
 * through onRename, and the field closes when that is done; a failure is shown beneath it with the
 * typed text kept. Removal is only passed on to the parent, which asks first.
 */
import { useState } from "react";
import type { Machine } from "../../../src/renderer/ui/entry/backups.ts";
import { useActing } from "../../../src/renderer/ui/kit/acting.ts";
import { Button } from "../../../src/renderer/ui/kit/Button.tsx";
import { Field } from "../../../src/renderer/ui/kit/Field.tsx";
import { ago, Row } from "../../../src/renderer/ui/kit/Settings.tsx";
import styles from "./Settings.module.css";

interface DeviceProps {
  machine: Machine;
  owner: boolean;
  onRename(label: string): Promise<void>;
  onRemove(): void;
}

/** One of the person's computers and phones. */
export function Device({ machine, owner, onRename, onRemove }: DeviceProps) {
  const { kind, label, connected, lastHeartbeatAt } = machine;
  // Undefined means not editing, while "" means editing with an emptied field. A plain truth test
  // would close the field as soon as its last letter was deleted.
  const [typed, setTyped] = useState<string>();
  const { busy, problem, act } = useActing();
  if (typed !== undefined) {
    const save = () => {
      // Spaces around the name are dropped: "  Desk " is saved as "Desk".
      const label = typed.trim();
      // Enter reaches this without passing the disabled button, so a blank name has to be stopped
      // here as well.
      if (label)
        void act(
          "rename",
          () => onRename(label),
          () => setTyped(undefined),
          "没改成",
        );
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
            onEscape={() => setTyped(undefined)}
          />
        }
        note={problem}
      >
        <Button size={36} disabled={!typed.trim() || busy !== ""} onClick={save}>
          存
        </Button>
      </Row>
    );
  }
  // The data-on attribute is left out when the device is offline, since React would write false as
  // the text "false" and a selector on the bare attribute would still match.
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
