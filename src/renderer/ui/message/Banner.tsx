/*
 * Turns the connection's phase into a bar above the messages. "ready" gives nothing, "resting"
 * offers to wake it, "connecting" or an install step shows progress, and what remains is a warning
 * with a retry. The install step comes from the host's place status, which is listened to only in
 * the phases that may need it.
 */
import { type ReactNode, useEffect, useState } from "react";
import { removedReason } from "../../../shared/link.ts";
import type { LinkState } from "../../../shared/records.ts";
import { hear } from "../../app/surroundings/hear.ts";
import { Button } from "../kit/Button.tsx";
import { usePage, usePhone, useSource } from "../kit/page.ts";
import { Walker } from "../kit/Walker.tsx";
import styles from "./Banner.module.css";

/** The state of the connection, above the messages; nothing while all is well. */
export function Banner() {
  const page = usePage();
  const link = useSource(page.link);
  // Called before the early returns, as hooks must run on every render; the flag switches it off
  // instead.
  const step = useStep(link.phase !== "ready" && link.phase !== "resting");
  const reconnect = () => {
    page.host.reconnect().catch(() => {});
    // Should this not help, the person can leave the gateway there, and then join it anew.
    if (link.reason === removedReason) page.follow("halvexbot://settings?id=connection");
  };
  const again = (label: string) => (
    <Button size={28} onClick={reconnect}>
      {label}
    </Button>
  );
  if (link.phase === "ready") return null;
  if (link.phase === "resting") {
    return <Bar action={again("现在叫醒")}>它空闲太久先去睡了，打字或发消息就会叫醒它</Bar>;
  }
  // A known step outranks the warning, so an install under way shows progress even outside
  // "connecting".
  if (link.phase === "connecting" || step) {
    return (
      <Bar>
        <Walker size={14} label="" />
        {step ?? waitingFor(link)}
      </Bar>
    );
  }
  // An empty `reason` also falls back to the text for the place.
  return (
    <Bar warning action={again("再试一次")}>
      {link.reason || (link.place === "local" ? "连不上这台 Mac 上的 Bot" : "连不上云电脑")}
    </Bar>
  );
}

/** How far the Bots are being installed on this Mac, which takes minutes the first time. */
function useStep(wanted: boolean): string | undefined {
  const { host } = usePage();
  const phone = usePhone();
  const [step, setStep] = useState<string>();
  useEffect(() => {
    if (!wanted || phone) return undefined;
    return hear(host.place, host.onPlace, (status) => setStep(status.step));
  }, [host, wanted, phone]);
  // The last step stays in state after listening ends, so it is held back here.
  return wanted ? step : undefined;
}

function waitingFor({ place, waking }: LinkState): string {
  if (place === "local") {
    return waking ? "正在启动这台 Mac 上的 Bot，大概十几秒…" : "正在连接这台 Mac 上的 Bot…";
  }
  return waking ? "云电脑在休息，正在叫醒它，大概要半分钟…" : "正在连接…";
}

interface BarProps {
  warning?: boolean;
  action?: ReactNode;
  children: ReactNode;
}

const Bar = ({ warning, action, children }: BarProps) => (
  <div className={styles.bar} data-warning={warning || undefined} role="status">
    <span className={styles.words}>{children}</span>
    {action}
  </div>
);
