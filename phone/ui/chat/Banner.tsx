import type { ReactNode } from "react";
import { Button } from "../../../src/renderer/ui/kit/Button.tsx";
import { Walker } from "../../../src/renderer/ui/kit/Walker.tsx";
import { useStore } from "../../store/store.ts";
import styles from "./Chat.module.css";

/** The state of the connection, above the messages; nothing while all is well. */
export function Banner(): ReactNode {
  const [{ phase, waking, reason }, { host }] = useStore(({ link }) => link);
  if (phase === "ready") return null;
  if (phase === "connecting")
    return (
      <p className={styles.banner} role="status">
        <Walker size={14} label="" />
        {waking ? "它在休息，正在叫醒它，大概要半分钟…" : "正在连接…"}
      </p>
    );
  return (
    <p className={styles.banner} role="status" data-warning>
      <span>{reason || "连不上云电脑"}</span>
      <Button size={32} onClick={() => host.reconnect().catch(() => {})}>
        再试一次
      </Button>
    </p>
  );
}
