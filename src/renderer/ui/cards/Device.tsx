import type { ReactNode } from "react";
import type { DeviceUse } from "../../app/model/steps.ts";
import { Frame } from "./parts/Frame.tsx";

export interface DeviceCardProps {
  use: DeviceUse;
  onSettings(): void;
}

/** What a Bot did on this computer. */
export const DeviceCard = ({ use }: DeviceCardProps): ReactNode => (
  <Frame label="在这台电脑上">{use.command}</Frame>
);
