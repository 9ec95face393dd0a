import { describe, type InletKind, type InletStatus, setInletEnabled } from "../../app/inlets.ts";
import { useOps } from "../../app/store/store.ts";
import { Button, IconButton } from "../kit/Button.tsx";
import { useChosen } from "../kit/chosen.ts";
import { appLogos } from "../kit/logos.ts";
import { useMember } from "../kit/page.ts";
import { SkeletonBar } from "../kit/Skeleton.tsx";
import { Switch } from "../kit/Switch.tsx";
import styles from "./Panel.module.css";
import { Problem } from "./Section.tsx";

interface InletRowProps {
  bot: string;
  kind: InletKind;
  /** Nothing while the Bot isn't there. */
  status?: InletStatus;
  /** Whether it is there has been read. */
  known: boolean;
  /** It is being read. */
  waits: boolean;
  onChanged(): Promise<unknown>;
  onAdd(): void;
  onLeave(): void;
}

/** A chat service, and whether the Bot can be reached there. */
export function InletRow({ bot, kind, status, known, waits, onChanged, onAdd, onLeave }: InletRowProps) {
  const store = useOps();
  const member = useMember();
  const save = async (on: boolean) => {
    await setInletEnabled(store, bot, kind, on);
    await onChanged();
  };
  const { shown, problem, choose } = useChosen(`inlet ${bot} ${kind.id}`, status?.enabled === true, save);
  return (
    <>
      <div className={styles.row}>
        <span className={styles.logo}>
          <img src={appLogos[kind.id]} alt="" width={16} height={16} />
        </span>
        <span className={styles.words}>
          <b>{kind.name}</b>
          {known ? (
            <span className={styles.two} data-wrong={status?.error ? "" : undefined}>
              {status ? describe(kind, status) : `接上后${kind.reach}`}
            </span>
          ) : (
            waits && <SkeletonBar width="70%" />
          )}
        </span>
        {status && <Switch label={kind.name} checked={shown} disabled={member} onChange={choose} />}
        {status && !member && (
          <IconButton name="close" label={`断开 ${kind.name}`} size={24} onClick={onLeave} />
        )}
        {!status && !member && (
          <Button size={28} aria-description={kind.name} disabled={!known} onClick={onAdd}>
            接入
          </Button>
        )}
      </div>
      <Problem text={problem} />
    </>
  );
}
