/*
 * Shows code with a copy button. React renders the code element empty and a painter fills it:
 * first without a language, then again once the language has been found or loaded.
 */
import { useLayoutEffect, useRef, useState } from "react";
import styles from "./Code.module.css";
import { CopyButton } from "./CopyButton.tsx";
import { fadeEdges } from "./edges.ts";
import { type Language, languageOf, loadLanguage } from "./languages.ts";
import { whenNear } from "./near.ts";
import { createPainter } from "./painter.ts";

interface CodeProps {
  /** As the text names it; may be empty. */
  language: string;
  text: string;
}

/** A block of code, coloured once it is near the view and its language is here. */
export function Code({ language, text }: CodeProps) {
  const code = useRef<HTMLElement>(null);
  const paint = useRef<ReturnType<typeof createPainter>>(undefined);
  const [reader, setReader] = useState<Language>();

  useLayoutEffect(() => {
    // Until the new language is here, the text is not to be read by the rules of the old one.
    setReader(undefined);
    if (!language) return;
    // Loading may outlast this language or the component; a late result is then dropped.
    let gone = false;
    const stop = whenNear(code.current!, async () => {
      const found = languageOf(language) ?? (await loadLanguage(language));
      if (!gone) setReader(found);
    });
    return () => {
      gone = true;
      stop();
    };
  }, [language]);

  useLayoutEffect(() => {
    // One painter serves the element for as long as it is mounted.
    paint.current ??= createPainter(code.current!);
    paint.current(text, reader);
  }, [text, reader]);

  return (
    <div className={styles.block}>
      <pre className={styles.scroll} ref={fadeEdges} data-scrolls>
        <code ref={code} />
      </pre>
      <CopyButton className={styles.copy} text={text} />
    </div>
  );
}
