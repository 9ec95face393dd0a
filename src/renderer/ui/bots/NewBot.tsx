import type { ReactNode } from "react";
import { SoonSheet } from "../kit/Soon.tsx";

export const NewBot = ({ onClose }: { onClose(): void }): ReactNode => (
  <SoonSheet title="新建 Bot" onClose={onClose} />
);
