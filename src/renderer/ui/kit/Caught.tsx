import { Component, type ReactNode } from "react";

interface CaughtProps {
  /** What is shown; something else gets a chance of its own. */
  of?: string;
  /** Stands in place of what failed, until `again` is called. */
  shown(again: () => void): ReactNode;
  children: ReactNode;
}

interface State {
  of?: string;
  failed: boolean;
}

/** Keeps a fault in what it holds from taking along what stands around it. */
export class Caught extends Component<CaughtProps, State> {
  override state: State = { failed: false };

  static getDerivedStateFromError = (): Partial<State> => ({ failed: true });
  static getDerivedStateFromProps = ({ of }: CaughtProps, state: State): State | null =>
    of === state.of ? null : { of, failed: false };

  override render() {
    const { shown, children } = this.props;
    return this.state.failed ? shown(() => this.setState({ failed: false })) : children;
  }
}
