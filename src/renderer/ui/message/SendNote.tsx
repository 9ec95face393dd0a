/*
 * Shows the line under a sent message that tells of failure, upload, waiting or sending. The
 * states are tested in that order, and the first that fits decides what is drawn. A message that
 * goes out quickly shows nothing, so a timer redraws the note when the quiet time is over.
 */
import { useEffect, useReducer } from "react";
import { refusalOf } from "../../app/model/faults.ts";
import { type SendState, unsent } from "../../app/model/lines.ts";
import { WordButton } from "../kit/Button.tsx";
import styles from "./SendNote.module.css";

interface SendNoteProps {
  send: SendState;
  onResend(): void;
  onDiscard(): void;
}

/** A message that goes out within this time needs no word. */
const quietMs = 1200;

const time = (at: number): string =>
  new Date(at).toLocaleString("zh-CN", {
    month: "numeric",
    day: "numeric",
    hour: "2-digit",
    minute: "2-digit",
  });

/** How far a message has come. */
export function SendNote({ send, onResend, onDiscard }: SendNoteProps) {
  const { state, since, offlineAt, uploaded, error } = send;
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  // Milliseconds of quiet left: sent 500 ms ago leaves 700, and the timer below is set to 720.
  const rest = state === "sending" && offlineAt === undefined ? since + quietMs - Date.now() : 0;
  useEffect(() => {
    // `setTimeout` would fire at once on NaN or Infinity, so a `since` that is no finite number
    // sets no timer.
    if (rest <= 0 || !Number.isFinite(rest)) return;
    // The extra 20 ms make sure `rest` has run out by the redraw.
    const timer = setTimeout(redraw, rest + 20);
    return () => clearTimeout(timer);
  }, [rest]);

  if (state === "failed") {
    const why = error && error !== unsent && refusalOf(error);
    return (
      <p className={styles.note} data-failed role="status" title={why || error}>
        <span>发送失败{why && `：${why}`}</span>
        <WordButton onClick={onResend}>重新发送</WordButton>
        <WordButton onClick={onDiscard}>删除</WordButton>
      </p>
    );
  }
  // Rounded down, so 0.996 reads 99% and an unfinished upload does not show 100%.
  if (state === "sending" && uploaded !== undefined && uploaded < 1) {
    return <p className={styles.note}>正在上传 {Math.floor(100 * uploaded)}%</p>;
  }
  const written = offlineAt === undefined ? "" : `离线时发送 · ${time(offlineAt)}`;
  if (state === "queued") {
    return (
      <p className={styles.note} role="status">
        {written}，连上后自动发出
        <WordButton onClick={onDiscard}>删除</WordButton>
      </p>
    );
  }
  if (written) return <p className={styles.note}>{written}</p>;
  if (rest > 0 || !Number.isFinite(since)) return null;
  return <p className={styles.note}>发送中…</p>;
}
