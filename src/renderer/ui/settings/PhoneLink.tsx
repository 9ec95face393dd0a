import type { ReactNode } from "react";
import { SoonSheet } from "../kit/Soon.tsx";

export const PhoneLink = ({ onClose }: { onClose(): void }): ReactNode => (
  <SoonSheet title="连接手机" onClose={onClose} />
);
