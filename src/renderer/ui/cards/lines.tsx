import type { ApprovalCardProps } from "./Approval.tsx";
import type { AskCardProps } from "./Ask.tsx";
import type { DeviceCardProps } from "./Device.tsx";
import type { FormCardProps } from "./Form.tsx";
import { loaded } from "./loaded.tsx";
import type { SessionsCardProps } from "./Sessions.tsx";
import type { TurnCardProps } from "./Turn.tsx";

// The lines of a chat that are drawn as cards, though they are none to the conversation.

export const AskCard = loaded<AskCardProps>(200, async () => (await import("./Ask.tsx")).AskCard);
export const FormCard = loaded<FormCardProps>(320, async () => (await import("./Form.tsx")).FormCard);
export const SessionsCard = loaded<SessionsCardProps>(
  260,
  async () => (await import("./Sessions.tsx")).SessionsCard,
);
export const TurnCard = loaded<TurnCardProps>(140, async () => (await import("./Turn.tsx")).TurnCard);
export const DeviceCard = loaded<DeviceCardProps>(90, async () => (await import("./Device.tsx")).DeviceCard);
export const ApprovalCard = loaded<ApprovalCardProps>(
  140,
  async () => (await import("./Approval.tsx")).ApprovalCard,
);
