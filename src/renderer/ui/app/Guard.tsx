import type { ReactNode } from "react";
import { Button } from "../kit/Button.tsx";
import { Caught } from "../kit/Caught.tsx";
import { Empty } from "../kit/Empty.tsx";
import styles from "./App.module.css";

interface GuardProps {
  /** What went wrong, in the person's words. */
  title: string;
  /** What is shown; something else gets a chance of its own. */
  of?: string;
  /** What the button says that tries again. */
  action?: string;
  onAgain?(): void;
  children: ReactNode;
}

/** Keeps a fault in what it holds from taking the rest of the window along. */
export const Guard = ({ title, of, action = "再试一次", onAgain, children }: GuardProps) => (
  <Caught
    of={of}
    shown={(again) => (
      <main className={styles.gone} data-drag>
        <Empty title={title}>
          <Button
            onClick={() => {
              again();
              onAgain?.();
            }}
          >
            {action}
          </Button>
        </Empty>
      </main>
    )}
  >
    {children}
  </Caught>
);
