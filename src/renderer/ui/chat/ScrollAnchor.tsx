import { Component, type ReactNode, type RefObject } from "react";
import type { Anchor, KeptPlace } from "../message/list/scroll-place.ts";

interface ScrollAnchorProps {
  /** The first row: earlier ones have come when it changes. */
  first?: string;
  /** The reader has gone to another chat. */
  left: boolean;
  place: RefObject<KeptPlace | undefined>;
  /** Gets where the reader was; nothing when they were at the end. */
  onLeave(anchor?: Anchor): void;
  children: ReactNode;
}

/** Looks where the reader is before the page changes: lines that come in above move nothing, and a chat is found again as it was left. */
export class ScrollAnchor extends Component<ScrollAnchorProps> {
  anchor(): Anchor | undefined {
    const place = this.props.place.current;
    return place?.following === false ? place.anchor() : undefined;
  }

  override getSnapshotBeforeUpdate({ first, left }: ScrollAnchorProps): Anchor | null {
    if (this.props.left && !left) this.props.onLeave(this.anchor());
    return (!this.props.left && this.props.first !== first && this.anchor()) || null;
  }

  override componentDidUpdate(_: ScrollAnchorProps, __: unknown, anchor: Anchor | null): void {
    if (anchor) this.props.place.current?.restore(anchor);
  }

  override componentWillUnmount(): void {
    if (!this.props.left) this.props.onLeave(this.anchor());
  }

  override render(): ReactNode {
    return this.props.children;
  }
}
