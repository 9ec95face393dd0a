import type { ReactNode } from "react";
import { SoonSheet } from "../kit/Soon.tsx";

export interface WatchProps {
  botId: string;
  /** The person shows the Bot how something is done. */
  teach: boolean;
  onClose(): void;
}

/** The browser in which a Bot works. */
export const Watch = ({ onClose }: WatchProps): ReactNode => <SoonSheet title="看它操作" onClose={onClose} />;
