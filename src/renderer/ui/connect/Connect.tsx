import { type FormEvent, type ReactNode, useCallback, useEffect, useState } from "react";
import { cloudService } from "../../../shared/defaults.ts";
import { Button } from "../kit/Button.tsx";
import { Field } from "../kit/Field.tsx";
import { composing } from "../kit/keyboard.ts";
import { usePage, useSource } from "../kit/page.ts";
import { Browser } from "./Browser.tsx";
import styles from "./Connect.module.css";
import { Crowd } from "./Crowd.tsx";
import { isCode } from "./entry.ts";
import { Frame } from "./Frame.tsx";
import { AppleMark, Arrow, GoogleMark, KeyMark } from "./marks.tsx";
import { useJoining } from "./useJoining.ts";

export interface ConnectProps {
  /** Who lives where, in one sentence and in two lines. */
  promise?: string;
  lines?: readonly [string, string];
  /** Who has to let this device in. */
  owner?: string;
  /** Signs in with the account that the device itself has; fails with "取消" in its words when the person leaves. */
  apple?(): Promise<void>;
}

/** What a page shows while it has no gateway: joining by a code, or by signing in. */
export function Connect({
  promise = "住在你电脑里的 Bot 团队，替你把事情做完",
  lines = ["住在你电脑里的 Bot", "替你把事情做完"],
  owner = "主人",
  apple,
}: ConnectProps) {
  const { host, link } = usePage();
  const { phase, locked } = useSource(link);
  const [entry, setEntry] = useState("");
  const joining = useJoining(apple);
  const { idle, reason, asking, setAsking, opened, appleBusy, pair, signIn } = joining;
  const code = useCopiedCode(idle && !opened);

  if (!idle) return <Busy waits={phase === "approval" ? owner : undefined} onCancel={() => host.unpair()} />;
  if (opened)
    return (
      <Browser key={opened.url} lines={lines} opened={opened} reason={reason} onCancel={joining.cancel} />
    );
  const wrong = joining.problem || reason;
  const error = wrong && (
    <>
      <p className={styles.error} role="alert">
        {wrong}
      </p>
      {locked && !joining.problem && (
        <Button className={styles.again} onClick={() => host.relaunch()}>
          重新打开
        </Button>
      )}
    </>
  );
  if (asking) {
    const submit = (event: FormEvent) => {
      event.preventDefault();
      const text = entry.trim();
      if (text === "") return;
      if (isCode(text)) pair(text);
      else signIn(text);
    };
    return (
      <Frame note={`地址就是你打开连接页时浏览器里的那个，比如 ${new URL(cloudService).host}`}>
        <form className={styles.form} onSubmit={submit}>
          <Field
            autoFocus
            className={styles.field}
            placeholder="云电脑的地址，或者连接码"
            aria-label="云电脑的地址，或者连接码"
            value={entry}
            onChange={(event) => setEntry(event.target.value)}
            onKeyDown={(event) => event.key === "Escape" && !composing(event) && setAsking(false)}
          />
          <Button type="submit" tone="main" size={36} disabled={entry.trim() === ""}>
            继续
            <Arrow />
          </Button>
          <Button tone="bare" size={28} onClick={() => setAsking(false)}>
            返回
          </Button>
        </form>
        {error}
      </Frame>
    );
  }
  return (
    <main className={styles.ground}>
      <Crowd />
      <div className={styles.strip} data-drag />
      <div className={styles.middle}>
        <h1 className={styles.title}>Halvex Bot</h1>
        <p className={styles.line}>{promise}</p>
        <div className={styles.ways}>
          {code ? (
            <Way mark={<KeyMark />} main onClick={() => pair(code)}>
              用刚复制的连接码继续
            </Way>
          ) : (
            <>
              <Way mark={<GoogleMark />} onClick={() => signIn(undefined, "google")}>
                用 Google 账号继续
              </Way>
              <Way mark={<AppleMark />} disabled={appleBusy} onClick={joining.withApple}>
                {appleBusy ? "正在用 Apple 登录…" : "通过 Apple 登录"}
              </Way>
              <Way mark={<KeyMark />} onClick={() => signIn()}>
                用访问密钥继续
              </Way>
            </>
          )}
        </div>
        <Button tone="bare" size={28} onClick={() => setAsking(true)}>
          {code ? "换一个连接码" : "输入地址或连接码"}
        </Button>
        {error}
      </div>
      <p className={styles.note}>
        登录后会在浏览器里确认一次，只有你刚在这台设备上点了才算数。之后打开 App 就直接连上。
      </p>
    </main>
  );
}

interface WayProps {
  mark: ReactNode;
  main?: boolean;
  disabled?: boolean;
  onClick(): void;
  children: string;
}

const Way = ({ mark, main, disabled, onClick, children }: WayProps) => (
  <Button
    tone={main ? "main" : "quiet"}
    size={36}
    className={styles.way}
    disabled={disabled}
    onClick={onClick}
  >
    <span className={styles.sign}>{mark}</span>
    {children}
  </Button>
);

const Busy = ({ waits, onCancel }: { waits?: string; onCancel(): void }) => (
  <Frame busy note={waits ? undefined : "第一次连接要十几秒，不用做什么"}>
    <p className={styles.line} role="status">
      {waits ? `还差一步：请${waits}在连接页上点「批准」，点完这里会自己进去` : "正在连接…"}
    </p>
    <Button tone="bare" size={28} className={styles.cancel} onClick={onCancel}>
      取消
    </Button>
  </Frame>
);

/** The code on the clipboard, looked for at first and whenever the person comes back, as long as it is of use. */
function useCopiedCode(wanted: boolean): string | undefined {
  const { host } = usePage();
  const [code, setCode] = useState<string>();
  const look = useCallback(async () => {
    setCode((await host.peek().catch(() => null)) ?? undefined);
  }, [host]);
  useEffect(() => {
    if (!wanted) return undefined;
    look();
    addEventListener("focus", look);
    return () => removeEventListener("focus", look);
  }, [wanted, look]);
  return code;
}
