import type { ComponentType } from "react";
import type { ApprovalCardProps } from "./Approval.tsx";
import type { AskCardProps } from "./Ask.tsx";
import type { DeviceCardProps } from "./Device.tsx";
import type { FormCardProps } from "./Form.tsx";
import { kind, Loaded } from "./Loaded.tsx";
import type { SessionsCardProps } from "./Sessions.tsx";
import type { TurnCardProps } from "./Turn.tsx";

// The lines of a chat that are drawn as cards, though they are none to the conversation.

function later<P extends object>(height: number, load: () => Promise<ComponentType<P>>) {
  const view = kind(height, load);
  return (props: P) => <Loaded kind={view} props={props} />;
}

export const AskCard = later<AskCardProps>(200, async () => (await import("./Ask.tsx")).AskCard);
export const FormCard = later<FormCardProps>(320, async () => (await import("./Form.tsx")).FormCard);
export const SessionsCard = later<SessionsCardProps>(
  260,
  async () => (await import("./Sessions.tsx")).SessionsCard,
);
export const TurnCard = later<TurnCardProps>(140, async () => (await import("./Turn.tsx")).TurnCard);
export const DeviceCard = later<DeviceCardProps>(90, async () => (await import("./Device.tsx")).DeviceCard);
export const ApprovalCard = later<ApprovalCardProps>(
  140,
  async () => (await import("./Approval.tsx")).ApprovalCard,
);
