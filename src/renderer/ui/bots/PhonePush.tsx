import { useEffect, useState } from "react";
import { list, record } from "../../../shared/read.ts";
import { useStore } from "../../app/store/store.ts";
import { Switch } from "../kit/Switch.tsx";
import styles from "./Panel.module.css";

/** Whether the chat's notices reach the person's phone; not there until that is known. */
export function PhonePush({ id, member }: { id: string; member: boolean }) {
  const [ready, { host }] = useStore(({ link }) => link.phase === "ready");
  const [on, setOn] = useState<boolean>();
  useEffect(() => {
    setOn(undefined);
    if (!ready) return;
    let open = true;
    host.call("halvex.push.muted").then(
      (answer) => open && setOn(!list(record(answer).bots).includes(id)),
      () => {},
    );
    return () => {
      open = false;
    };
  }, [host, ready, id]);
  if (on === undefined) return null;

  const change = async (next: boolean) => {
    setOn(next);
    try {
      const { bots } = record(await host.call("halvex.push.mute", { agentId: id, muted: !next }));
      setOn(!list(bots).includes(id));
    } catch {
      setOn(!next);
    }
  };
  return (
    <div className={styles.row}>
      <span className={styles.words}>
        推送到手机
        <span className={styles.two}>它回复、做完例行或在等你批准时，推到装了 Halvex Bot 的手机上</span>
      </span>
      <Switch label="推送到手机" checked={on} disabled={member} onChange={(next) => void change(next)} />
    </div>
  );
}

/** Whether this computer tells of replies; the same for all chats. */
export function Notices({ id, member }: { id: string; member: boolean }) {
  const [notify, store] = useStore(({ prefs }) => prefs.notify);
  return (
    <>
      <div className={styles.row}>
        <span className={styles.words}>回复时通知我</span>
        <Switch label="回复时通知我" checked={notify} onChange={(on) => store.setPrefs({ notify: on })} />
      </div>
      <PhonePush id={id} member={member} />
    </>
  );
}
