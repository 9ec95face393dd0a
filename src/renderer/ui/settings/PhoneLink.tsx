/*
 * Shows a QR code and a copyable code with which a phone can join the same gateway. One invite is
 * made per opening of the sheet and read through useRemote. A clock ticking once a second decides
 * whether it is still live. When it runs out, or making it fails, an overlay offers a reload,
 * which makes a new invite under the same key.
 */
import { useEffect, useMemo, useState } from "react";
import { brandLook } from "../../app/model/looks.ts";
import { useStore } from "../../app/store/store.ts";
import { useRemote } from "../../app/surroundings/remote.ts";
import { Avatar } from "../kit/Avatar.tsx";
import { Button, IconButton } from "../kit/Button.tsx";
import { Copy } from "../kit/Copy.tsx";
import { Sheet, SheetFrame } from "../kit/Sheet.tsx";
import { shimmer } from "../kit/Skeleton.tsx";
import { makeInvite, setupLink } from "./invite.ts";
import styles from "./PhoneLink.module.css";
import { matrix } from "./qr.ts";

/**
 * Shown while the invite is still being made. Once one has arrived without an expiry, the text
 * names no time at all.
 */
const usualMinutes = 10;

/** Lets the person's phone join the same gateway. */
export function PhoneLink({ onClose }: { onClose(): void }) {
  const [origin, { host }] = useStore(({ link }) => link.origin);
  // A code counts once: each opening gets its own.
  const [opening] = useState(Date.now);
  const {
    data: invite,
    error: problem,
    loading: busy,
    reload,
  } = useRemote(`invite:${opening}`, () => makeInvite(host, origin), { persist: false });
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    if (!invite) return;
    // Brings the clock up to date at once: it may have stood still since the sheet opened, and the
    // first tick is a second away.
    setNow(Date.now());
    const timer = setInterval(() => setNow(Date.now()), 1000);
    // Runs when the sheet closes and when a new invite replaces the old, so there's one timer at a
    // time.
    return () => clearInterval(timer);
  }, [invite]);

  const ends = invite?.expiresAt;
  // An invite without an expiry counts as live for as long as the sheet is open. At the exact
  // moment of expiry it is no longer live.
  const live = invite !== undefined && (ends === undefined || ends > now);
  // Rounded up, so 90 seconds left reads as 2 minutes and the last seconds as 1, not 0. Past the
  // end the number could drop to 0 or below, but the text is hidden then.
  const minutes = ends === undefined ? usualMinutes : Math.ceil((ends - now) / 60_000);
  return (
    <Sheet label="连接手机" onClose={onClose}>
      <SheetFrame width={340} className={styles.sheet}>
        <IconButton className={styles.close} name="close" label="关闭" onClick={onClose} />
        <Avatar look={brandLook} size={48} />
        <div className={styles.square}>
          {invite ? <Code text={setupLink(invite.code)} faint={!live} /> : <i className={shimmer} />}
          {!busy && (problem || (invite && !live)) && (
            <div className={styles.over} role="alert">
              {problem || "二维码过期了"}
              <Button size={28} onClick={() => void reload()}>
                {problem ? "重试" : "换一个"}
              </Button>
            </div>
          )}
        </div>
        <h1>手机上的 Halvex Bot</h1>
        <p>用手机的相机扫一下。扫不了就拷贝连接码，在手机上点「输入地址或连接码」</p>
        <p>{invite && (ends === undefined || !live) ? "" : `${minutes} 分钟内有效 · `}只给自己的手机扫</p>
        <footer>
          <Copy disabled={!live} text={invite?.code ?? ""}>
            拷贝连接码
          </Copy>
          <Button tone="main" onClick={onClose}>
            完成
          </Button>
        </footer>
      </SheetFrame>
    </Sheet>
  );
}

function Code({ text, faint }: { text: string; faint: boolean }) {
  // The clock re-renders the sheet every second. Keeping the matrix by its text means it's worked
  // out again only when the code changes.
  const { size, path } = useMemo(() => matrix(text), [text]);
  return (
    <svg
      width="178"
      height="178"
      viewBox={`0 0 ${size} ${size}`}
      shapeRendering="crispEdges"
      opacity={faint ? 0.12 : undefined}
      role="img"
      aria-label="连接二维码"
    >
      <path d={path} fill="#000" />
    </svg>
  );
}
