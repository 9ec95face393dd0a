/*
 * Lists the recorded meetings, and reads, exports, deletes or hands one over. The list holds
 * summaries; a click on a row fetches the full record from the host, and once `record` is set
 * RecordView takes the list's place in the same sheet. Deleting goes through a confirmation kept
 * in `deleting`, after which the list is loaded again. List and record view have a `useActing`
 * each, so a problem shows in the view where it arose. Handing over ends in closing the sheet and
 * opening the chat of the Bot that `handOff` answers.
 */
import { useState } from "react";
import { meetingClock, meetingMarkdown, minutesOf, speakerOf } from "../../../shared/meeting.ts";
import type { MeetingRecord, MeetingSummary } from "../../../shared/records.ts";
import { when } from "../../../shared/times.ts";
import { recordName } from "../../app/model/meeting-file.ts";
import { useOps, useStore } from "../../app/store/store.ts";
import { useRemote } from "../../app/surroundings/remote.ts";
import { useActing } from "../kit/acting.ts";
import { Button, IconButton } from "../kit/Button.tsx";
import { Confirm } from "../kit/Confirm.tsx";
import { Empty } from "../kit/Empty.tsx";
import { Sheet, SheetFrame } from "../kit/Sheet.tsx";
import { SkeletonRows } from "../kit/Skeleton.tsx";
import { handOff } from "./handoff.ts";
import styles from "./MeetingsSheet.module.css";

interface MeetingsSheetProps {
  /** The chat whose Bot gets a record that belongs to none. */
  chat: string;
  onClose(): void;
  /** Goes to the chat of the Bot that got a record. */
  onOpen(bot: string): void;
}

/** The meetings that were recorded on this computer. */
export function MeetingsSheet({ chat, onClose, onOpen }: MeetingsSheetProps) {
  const { host } = useOps();
  const { data: meetings, error, reload } = useRemote("meetings", () => host.meetings(), { persist: false });
  const { busy, problem, act } = useActing();
  // Null shows the list; going back sets it to null again, so reopening a record fetches it anew.
  const [record, setRecord] = useState<MeetingRecord | null>(null);
  // The summary awaiting confirmation, whose title the dialog shows; undefined means no dialog.
  const [deleting, setDeleting] = useState<MeetingSummary>();
  const remove = async ({ id }: MeetingSummary) => {
    // `finally` reloads the list after a failed deletion too, and the failure still goes on to
    // `act`. Since this is awaited, the dialog stays open and busy until the deletion has ended.
    await act(`delete ${id}`, () => host.meetingDelete(id).finally(reload), undefined, "没删掉");
    setDeleting(undefined);
  };

  // A load error is told only while there is no list to show, and a problem from `act` takes
  // precedence over it. An empty preview becomes an empty array for `concat`, so a row ends in "12
  // 分钟 · 30 句" with no separator left over.
  return (
    <Sheet
      label={record?.title ?? "记过的会议"}
      onClose={onClose}
      onEscape={record ? () => setRecord(null) : undefined}
    >
      <SheetFrame width={560} className={styles.sheet}>
        {record ? (
          <RecordView
            record={record}
            chat={chat}
            onBack={() => setRecord(null)}
            onClose={onClose}
            onOpen={onOpen}
          />
        ) : (
          <>
            <header>
              <h1>记过的会议</h1>
              <IconButton name="close" label="关闭" onClick={onClose} />
            </header>
            <div className={styles.body}>
              {(problem || (!meetings && error)) && (
                <p className={styles.problem} role="alert">
                  {problem || error}
                </p>
              )}
              {!meetings && !error && <SkeletonRows count={3} icon={false} />}
              {meetings?.length === 0 && (
                <Empty
                  icon="record"
                  title="还没有记过会议"
                  note="开会时在对话右上的「⋯」里点「记会议」，或者跟 Bot 说「帮我记一下这个会」。"
                />
              )}
              {meetings?.map((meeting) => (
                <div key={meeting.id} className={styles.row}>
                  <button
                    type="button"
                    onClick={() => void act(meeting.id, () => host.meetingRecord(meeting.id), setRecord)}
                  >
                    <b>{meeting.title}</b>
                    <span>
                      {[when(meeting.startedAt), `${minutesOf(meeting)} 分钟`, `${meeting.count} 句`]
                        .concat(meeting.preview || [])
                        .join(" · ")}
                    </span>
                  </button>
                  <IconButton
                    name="trash"
                    label="删除"
                    aria-description={meeting.title}
                    onClick={() => setDeleting(meeting)}
                  />
                </div>
              ))}
            </div>
          </>
        )}
      </SheetFrame>
      {deleting && (
        <Confirm
          title={`删除「${deleting.title}」？`}
          action="删除"
          danger
          busy={busy !== ""}
          onCancel={() => setDeleting(undefined)}
          onConfirm={() => void remove(deleting)}
        >
          只删这台 Mac 上的记录。已经发给 Bot 的那份还在对话里。
        </Confirm>
      )}
    </Sheet>
  );
}

interface RecordViewProps extends MeetingsSheetProps {
  record: MeetingRecord;
  onBack(): void;
}

function RecordView({ record, chat, onBack, onClose, onOpen }: RecordViewProps) {
  const [room, store] = useStore(({ bots }) => bots.find(({ id }) => id === chat)?.room);
  const { busy, problem, act } = useActing();
  // A room can't take a record, so it is left out as the fallback: `handOff` then tries the
  // record's own Bot and after it the default one. If the record has no Bot and the chat "a" is no
  // room, "a" gets it.
  const give = () =>
    act(
      "give",
      () => handOff(store, record, room ? undefined : chat),
      (target) => {
        // `target` may differ from `chat`, because the record's own Bot comes first.
        onClose();
        onOpen(target);
      },
    );
  // Shares `busy` with `give`, so both buttons are disabled while either runs.
  const save = () =>
    act(
      "save",
      () => store.host.saveText(recordName(record.title), meetingMarkdown(record)),
      undefined,
      "没存成",
    );
  return (
    <>
      <header>
        <IconButton name="back" label="返回" onClick={onBack} />
        <h1>{record.title}</h1>
        <Button size={28} disabled={busy !== ""} onClick={() => void save()}>
          导出
        </Button>
        <Button size={28} tone="main" disabled={busy !== ""} onClick={() => void give()}>
          交给 Bot 整理
        </Button>
      </header>
      {problem && (
        <p className={styles.problem} role="alert">
          {problem}
        </p>
      )}
      <ol className={styles.lines}>
        {record.lines.map(({ who, text, at }, index) => (
          <li key={index}>
            <time>{meetingClock(at)}</time>
            <b>{speakerOf(who)}</b>
            <span>{text}</span>
          </li>
        ))}
        {record.lines.length === 0 && <li>这次没识别出说话的内容</li>}
      </ol>
    </>
  );
}
