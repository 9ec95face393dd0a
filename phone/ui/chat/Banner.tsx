import type { ReactNode } from "react";
import { Button } from "../../../src/renderer/ui/kit/Button.tsx";
import { usePage } from "../../../src/renderer/ui/kit/page.ts";
import { Walker } from "../../../src/renderer/ui/kit/Walker.tsx";
import { removedReason } from "../../../src/shared/link.ts";
import { useStore } from "../../store/store.ts";
import styles from "./Chat.module.css";

/** The state of the connection, above the messages; nothing while all is well. */
export function Banner(): ReactNode {
  const [{ phase, waking, reason }, { host, snapshot }] = useStore(({ link }) => link);
  const { follow } = usePage();
  if (phase === "ready") return null;
  if (phase === "connecting")
    return (
      <p className={styles.banner} role="status">
        <Walker size={14} label="" />
        {waking ? "它在休息，正在叫醒它，大概要半分钟…" : "正在连接…"}
      </p>
    );
  const again = async () => {
    await host.reconnect().catch(() => {});
    // No other attempt would do better: there the person can leave this gateway, and then join it anew.
    const { link } = snapshot();
    if (link.phase === "offline" && link.reason === removedReason)
      follow("halvexbot://settings?id=connection");
  };
  return (
    <p className={styles.banner} role="status" data-warning>
      <span>{reason || "连不上云电脑"}</span>
      <Button size={32} onClick={again}>
        再试一次
      </Button>
    </p>
  );
}
