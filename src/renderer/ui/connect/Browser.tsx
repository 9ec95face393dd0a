import { useState } from "react";
import type { SignIn } from "../../../shared/records.ts";
import { Button } from "../kit/Button.tsx";
import { usePage } from "../kit/page.ts";
import { Spinner } from "../kit/Spinner.tsx";
import styles from "./Connect.module.css";
import type { ConnectProps } from "./Connect.tsx";
import { Frame } from "./Frame.tsx";

interface BrowserProps extends Required<Pick<ConnectProps, "lines">> {
  opened: SignIn;
  reason?: string;
  onCancel(): void;
}

/** The person signs in in their browser, which shows the same code. */
export function Browser({ lines, opened, reason, onCancel }: BrowserProps) {
  const { host } = usePage();
  const [copied, setCopied] = useState(false);
  const copy = () =>
    host.copy(opened.url).then(
      () => setCopied(true),
      () => {},
    );
  return (
    <Frame>
      <p className={styles.line}>
        {lines[0]}
        <br />
        {lines[1]}
      </p>
      <p className={styles.going} role="status">
        <Spinner />
        在浏览器中继续
      </p>
      <p className={styles.code}>
        核对码 <strong>{opened.code}</strong>
      </p>
      <div className={styles.acts}>
        <Button tone="bare" size={28} onClick={() => host.reopen()}>
          重新打开链接
        </Button>
        ·
        <Button tone="bare" size={28} onClick={copy}>
          {copied ? "已复制" : "复制链接"}
        </Button>
        ·
        <Button tone="bare" size={28} onClick={onCancel}>
          取消
        </Button>
      </div>
      {reason && (
        <p className={styles.error} role="alert">
          {reason}
        </p>
      )}
      <p className={styles.hint}>
        浏览器里的核对码和这里一样再点「登录」。浏览器不对？复制链接，然后在你常用的浏览器里打开。
      </p>
    </Frame>
  );
}
