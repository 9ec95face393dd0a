import { Component, type ReactNode, type RefObject } from "react";
import type { Anchor, Place } from "./place.ts";

interface KeptProps {
  /** The first row: earlier ones have come when it changes. */
  first?: string;
  place: RefObject<Place | undefined>;
  children: ReactNode;
}

/** Leaves the reader where they are when lines come in above. */
export class Kept extends Component<KeptProps> {
  override getSnapshotBeforeUpdate({ first }: KeptProps): Anchor | null {
    const place = this.props.place.current;
    return (first !== this.props.first && place && !place.following && place.anchor()) || null;
  }

  override componentDidUpdate(_: KeptProps, __: unknown, anchor: Anchor | null): void {
    if (anchor) this.props.place.current?.restore(anchor);
  }

  override render(): ReactNode {
    return this.props.children;
  }
}
