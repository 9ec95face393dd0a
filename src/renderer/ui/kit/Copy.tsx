import { useEffect, useState } from "react";
import { Button, type ButtonProps } from "./Button.tsx";
import { usePage } from "./page.ts";

const shownMs = 1600;

interface CopyProps extends ButtonProps {
  /** A text that is yet to be made is made when it is asked for. */
  text: string | (() => Promise<string>);
  /** What it says once that is done. */
  copied?: string;
}

/** Copies a text, and says so for a moment once it is on the clipboard. */
export function Copy({ text, copied = "已拷贝", children, ...rest }: CopyProps) {
  const { host } = usePage();
  const [times, setTimes] = useState(0);
  useEffect(() => {
    if (times === 0) return;
    const timer = setTimeout(() => setTimes(0), shownMs);
    return () => clearTimeout(timer);
  }, [times]);
  async function copy() {
    try {
      await host.copy(typeof text === "string" ? text : await text());
      setTimes((times) => times + 1);
    } catch {
      // The button goes on saying what it would do.
    }
  }
  return (
    <Button {...rest} onClick={copy}>
      {times > 0 ? copied : children}
    </Button>
  );
}
