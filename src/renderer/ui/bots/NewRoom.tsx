import type { ReactNode } from "react";
import { SoonSheet } from "../kit/Soon.tsx";

export interface NewRoomProps {
  /** The only member that is chosen at first. */
  first?: string;
  onClose(): void;
}

export const NewRoom = ({ onClose }: NewRoomProps): ReactNode => (
  <SoonSheet title="发起群聊" onClose={onClose} />
);
