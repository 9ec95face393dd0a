import { useEffect, useState } from "react";
import { Button, type ButtonProps } from "../../kit/Button.tsx";
import { usePage } from "../../kit/page.ts";

const shownMs = 1600;

export interface CopyProps extends ButtonProps {
  /** A text that is yet to be made is made when it is asked for. */
  text: string | (() => Promise<string>);
}

/** Copies a text, and says so for a moment once it is on the clipboard. */
export function Copy({ text, children, ...rest }: CopyProps) {
  const { host } = usePage();
  const [copied, setCopied] = useState(0);
  useEffect(() => {
    if (copied === 0) return;
    const timer = setTimeout(() => setCopied(0), shownMs);
    return () => clearTimeout(timer);
  }, [copied]);
  async function copy() {
    try {
      await host.copy(typeof text === "string" ? text : await text());
      setCopied((times) => times + 1);
    } catch {
      // The button goes on saying what it would do.
    }
  }
  return (
    <Button {...rest} onClick={copy}>
      {copied > 0 ? "已拷贝" : children}
    </Button>
  );
}
