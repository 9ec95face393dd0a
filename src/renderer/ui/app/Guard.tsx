import { Component, type ReactNode } from "react";
import { Button } from "../kit/Button.tsx";
import { Empty } from "../kit/Empty.tsx";
import styles from "./App.module.css";

export interface GuardProps {
  /** What went wrong, in the person's words. */
  title: string;
  /** What is shown; something else gets a chance of its own. */
  of?: string;
  /** What the button says that tries again. */
  action?: string;
  onAgain?(): void;
  children: ReactNode;
}

interface State {
  of?: string;
  failed: boolean;
}

/** Keeps a fault in what it holds from taking the rest of the window along. */
export class Guard extends Component<GuardProps, State> {
  override state: State = { failed: false };

  static getDerivedStateFromError = (): Partial<State> => ({ failed: true });
  static getDerivedStateFromProps = ({ of }: GuardProps, state: State): State | null =>
    of === state.of ? null : { of, failed: false };

  override render() {
    const { title, action = "再试一次", onAgain, children } = this.props;
    if (!this.state.failed) return children;
    const again = () => {
      this.setState({ failed: false });
      onAgain?.();
    };
    return (
      <main className={styles.gone} data-drag>
        <Empty title={title}>
          <Button onClick={again}>{action}</Button>
        </Empty>
      </main>
    );
  }
}
