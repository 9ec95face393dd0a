import { Button, IconButton } from "../kit/Button.tsx";
import { appLogos } from "../kit/logos.ts";
import { SkeletonBar } from "../kit/Skeleton.tsx";
import { Switch } from "../kit/Switch.tsx";
import { describe, type InletKind, type InletStatus } from "./inlets.ts";
import styles from "./Panel.module.css";

interface InletRowProps {
  kind: InletKind;
  /** Nothing while the Bot isn't there. */
  status?: InletStatus;
  /** Whether it is there has been read. */
  known: boolean;
  member: boolean;
  onSwitch(on: boolean): void;
  onAdd(): void;
  onLeave(): void;
}

/** A chat service, and whether the Bot can be reached there. */
export function InletRow({ kind, status, known, member, onSwitch, onAdd, onLeave }: InletRowProps) {
  const line = status ? describe(kind, status) : `接上后${kind.reach}`;
  return (
    <div className={styles.row}>
      <span className={styles.logo}>
        <img src={appLogos[kind.id]} alt="" width={16} height={16} />
      </span>
      <span className={styles.words}>
        <b>{kind.name}</b>
        {known ? (
          <span title={line} data-wrong={status?.error ? "" : undefined}>
            {line}
          </span>
        ) : (
          <SkeletonBar width="70%" />
        )}
      </span>
      {status && (
        <Switch
          label={status.enabled ? "停用" : "启用"}
          about={kind.name}
          checked={status.enabled}
          disabled={member}
          onChange={onSwitch}
        />
      )}
      {status && !member && (
        <IconButton name="close" label={`断开 ${kind.name}`} size={24} onClick={onLeave} />
      )}
      {!status && !member && (
        <Button size={28} disabled={!known} onClick={onAdd}>
          接入
        </Button>
      )}
    </div>
  );
}
