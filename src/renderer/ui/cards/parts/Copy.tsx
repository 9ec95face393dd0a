import { useEffect, useState } from "react";
import { Button, type ButtonProps } from "../../kit/Button.tsx";
import { usePage } from "../../kit/page.ts";

const shownMs = 1600;

export interface CopyProps extends ButtonProps {
  text: string;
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
  const copy = () =>
    host.copy(text).then(
      () => setCopied((times) => times + 1),
      () => {},
    );
  return (
    <Button {...rest} onClick={copy}>
      {copied > 0 ? "已拷贝" : children}
    </Button>
  );
}
