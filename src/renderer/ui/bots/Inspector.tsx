import type { ReactNode } from "react";
import { Soon } from "../kit/Soon.tsx";

export interface InspectorProps {
  /** A Bot or a room. */
  id: string;
  /** The page to open at. */
  start?: string;
  onClose(): void;
}

/** All about a Bot or a room, beside the chat. */
export const Inspector = ({ onClose }: InspectorProps): ReactNode => (
  <aside style={{ flex: "0 0 320px", background: "var(--page)", boxShadow: "inset 0.5px 0 var(--line)" }}>
    <Soon title="资料" onClose={onClose} />
  </aside>
);
