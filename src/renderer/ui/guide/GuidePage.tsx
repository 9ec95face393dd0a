import { type ReactNode, useLayoutEffect, useRef } from "react";
import { brandLook } from "../../app/model/looks.ts";
import { Avatar } from "../kit/Avatar.tsx";
import { Button, WordButton } from "../kit/Button.tsx";
import styles from "./Onboarding.module.css";

interface GuidePageProps {
  /** Which step this is, among how many. */
  at: number;
  count: number;
  title: string;
  text?: string;
  /** Drawn above the words; in its place stands the Bot that calls. */
  stage?: ReactNode;
  children?: ReactNode;
  /** The buttons that lead on. */
  onwards: ReactNode;
  onSkip(): void;
  onBack(): void;
}

/** One step of the first-run guide. */
export function GuidePage(props: GuidePageProps) {
  const { at, count, title, text, stage, children, onwards, onSkip, onBack } = props;
  const heading = useRef<HTMLHeadingElement>(null);
  // Whoever listens hears where they are.
  // biome-ignore lint/correctness/useExhaustiveDependencies: at each step
  useLayoutEffect(() => heading.current?.focus({ preventScroll: true }), [at]);
  return (
    <>
      {stage && (
        <div className={styles.stage} aria-hidden="true">
          {stage}
        </div>
      )}
      <section className={styles.copy} key={at}>
        {!stage && (
          <span className={styles.badge} aria-hidden="true">
            <Avatar look={brandLook} size={112} />
            <i>1</i>
          </span>
        )}
        <h1 ref={heading} tabIndex={-1}>
          {title}
        </h1>
        {text && <p>{text}</p>}
        {children}
      </section>
      <footer className={styles.foot}>
        <span className={styles.side}>
          {at === 0 ? (
            <WordButton onClick={onSkip}>跳过引导</WordButton>
          ) : (
            <Button value={`${at}`} onClick={onBack}>
              返回
            </Button>
          )}
        </span>
        <span className={styles.dots} aria-hidden="true">
          {Array.from({ length: count }, (_, step) => (
            <i key={step} data-now={step === at || undefined} />
          ))}
        </span>
        <span className={styles.side}>{onwards}</span>
      </footer>
    </>
  );
}

/** What the guide fills: the whole window. */
export const GuideRoom = ({ children }: { children: ReactNode }) => (
  <main className={styles.guide}>
    <div className={styles.strip} data-drag />
    {children}
  </main>
);
