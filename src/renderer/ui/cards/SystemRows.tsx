import { useEffect, useState } from "react";
import type { Permission, ScreenPermissions } from "../../../shared/records.ts";
import { Button } from "../kit/Button.tsx";
import { usePage } from "../kit/page.ts";
import styles from "./Approval.module.css";

const systemNames: Record<Permission, string> = {
  accessibility: "辅助功能",
  screenRecording: "屏幕录制",
};

const every = 1500;

interface SystemRowsProps {
  needs: readonly Permission[];
  /** Somebody still waits for them. */
  live: boolean;
  onReady(all: boolean): void;
}

/** The rights that macOS must give first, with the way there. */
export function SystemRows({ needs, live, onReady }: SystemRowsProps) {
  const { host } = usePage();
  const [access, setAccess] = useState<ScreenPermissions | null>();
  const [asked, setAsked] = useState<Permission>();
  const ready = needs.every((need) => access?.[need]);

  useEffect(() => {
    if (!live || ready) return;
    let open = true;
    const look = () =>
      host.screenAccess().then(
        (now) => open && setAccess(now),
        () => {},
      );
    void look();
    const timer = setInterval(look, every);
    return () => {
      open = false;
      clearInterval(timer);
    };
  }, [host, live, ready]);
  useEffect(() => onReady(ready), [ready, onReady]);

  const first = needs.find((need) => !access?.[need]);
  const grant = (need: Permission) => {
    setAsked(need);
    void host.screenGrant(need).catch(() => {});
  };
  return (
    <div className={styles.system}>
      <p>先要在 macOS 里给「Halvex Bot Computer Use」打开：</p>
      {needs.map((need) => (
        <div key={need}>
          <b>{systemNames[need]}</b>
          <span className={styles.state} role="status">
            {access === undefined
              ? "正在查…"
              : access?.[need]
                ? "已开"
                : asked === need
                  ? "等你在系统设置里打开…"
                  : "未开"}
          </span>
          {need === first && (
            <Button size={28} onClick={() => grant(need)}>
              {asked === need ? "再打开一次" : "打开"}
            </Button>
          )}
        </div>
      ))}
      {ready ? (
        <p>都开好了。</p>
      ) : (
        asked && (
          <p>
            在系统设置的列表里打开「Halvex Bot Computer Use」的开关；列表里没有就点「+」添加。
            {asked === "screenRecording" && "开好后小程序会自己重启一次。"}
          </p>
        )
      )}
    </div>
  );
}
