import { useOps } from "../../app/store/store.ts";
import { useActing } from "../kit/acting.ts";
import { needed } from "../kit/needed.tsx";
import { handOff } from "./handoff.ts";
import styles from "./MeetingBar.module.css";
import { useMeeting } from "./useMeeting.ts";

const Recording = needed(async () => (await import("./Recording.tsx")).Recording);

interface MeetingBarProps {
  bot: string;
  /** Goes to the chat of the Bot that got the record. */
  onOpen(bot: string): void;
}

/** Stands above the composer while a meeting is recorded. */
export function MeetingBar({ bot, onOpen }: MeetingBarProps) {
  const store = useOps();
  const meeting = useMeeting(store.host);
  // The recording ends before its record is handed over: what fails then is still told here.
  const { busy, problem, act } = useActing();
  const stop = async (owner?: string) => {
    const record = await store.host.meetingStop();
    if (!record) return undefined;
    const target = await handOff(store, record, owner);
    // From here on its message alone brings it there. What isn't saved yet is saved later.
    await store.host.meetingStop(record.id).catch(() => {});
    return target;
  };
  return (
    <>
      {problem && (
        <p className={styles.error} role="alert">
          {problem}
        </p>
      )}
      {meeting && (
        <Recording
          meeting={meeting}
          bot={bot}
          ending={busy !== ""}
          onLeave={() => void act("leave", () => store.host.meetingStop(meeting.id), undefined, "没收起来")}
          onStop={(owner) =>
            void act(
              "stop",
              () => stop(owner),
              (target) => target !== undefined && onOpen(target),
              "会议记录没交出去",
            )
          }
        />
      )}
    </>
  );
}
