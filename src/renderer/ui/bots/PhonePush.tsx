import { list, record } from "../../../shared/read.ts";
import { useStore } from "../../app/store/store.ts";
import { useRemote } from "../../app/surroundings/remote.ts";
import { useChosen } from "../kit/chosen.ts";
import { useMember, usePage } from "../kit/page.ts";
import { Switch } from "../kit/Switch.tsx";
import styles from "./Panel.module.css";
import { Problem } from "./Section.tsx";

const mutedIn = (answer: unknown): readonly unknown[] => list(record(answer).bots);

/** Whether the chat's notices reach the person's phone; not there until that is known. */
export function PhonePush({ id }: { id: string }) {
  const { host } = usePage();
  const member = useMember();
  const { data, update } = useRemote("push", async () => mutedIn(await host.call("halvex.push.muted")));
  const save = async (on: boolean) =>
    update(mutedIn(await host.call("halvex.push.mute", { agentId: id, muted: !on })));
  const { shown, problem, choose } = useChosen(`push ${id}`, !data?.includes(id), save, "没改成");
  if (!data) return null;
  return (
    <>
      <div className={styles.row}>
        <span className={styles.words}>
          推送到手机
          <span className={styles.two}>它回复、做完例行或在等你批准时，推到装了 Halvex Bot 的手机上</span>
        </span>
        <Switch label="推送到手机" checked={shown} disabled={member} onChange={choose} />
      </div>
      <Problem text={problem} />
    </>
  );
}

/** Whether this computer tells of replies; the same for all chats. */
export function Notices({ id }: { id: string }) {
  const [notify, store] = useStore(({ prefs }) => prefs.notify);
  return (
    <>
      <div className={styles.row}>
        <span className={styles.words}>
          回复时通知我
          <span className={styles.two}>所有 Bot 和群聊一起开关</span>
        </span>
        <Switch label="回复时通知我" checked={notify} onChange={(on) => store.setPrefs({ notify: on })} />
      </div>
      <PhonePush id={id} />
    </>
  );
}
