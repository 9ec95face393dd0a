import { type ReactNode, useEffect } from "react";
import { useStore } from "../app/store/store.ts";
import { markOnboarded } from "./app/first-run.ts";
import { Empty } from "./kit/Empty.tsx";
import { Sheet, SheetFrame } from "./kit/Sheet.tsx";

// Screens that are still to come, with the properties that they will take. A finished one is exported from here
// in place of its stand-in.

export interface SettingsProps {
  /** The section to open at. */
  focus?: string;
  onClose(): void;
  onGuide(): void;
  onMemory(): void;
}

export interface AppsProps {
  /** The app to open at, or "connected". */
  start?: string;
  onClose(): void;
}

export interface NewRoomProps {
  /** The only member that is chosen at first. */
  first?: string;
  onClose(): void;
}

export interface MemoryImportProps {
  onClose(): void;
  /** The memories are on their way to this Bot. */
  onSent(bot: string): void;
}

export interface OnboardingProps {
  /** Nobody has talked to the primary Bot yet. */
  fresh: boolean;
  onDone(): void;
}

export interface InspectorProps {
  /** A Bot or a room. */
  id: string;
  /** The page to open at. */
  start?: string;
  onClose(): void;
}

export interface WatchProps {
  botId: string;
  /** The person shows the Bot how something is done. */
  teach: boolean;
  onClose(): void;
}

export const Settings = ({ onClose }: SettingsProps): ReactNode => <Soon title="设置" onClose={onClose} />;
export const Apps = ({ onClose }: AppsProps): ReactNode => <Soon title="连接应用" onClose={onClose} />;
export const NewBot = (props: { onClose(): void }): ReactNode => <Soon title="新建 Bot" {...props} />;
export const NewRoom = ({ onClose }: NewRoomProps): ReactNode => <Soon title="发起群聊" onClose={onClose} />;
export const PhoneLink = (props: { onClose(): void }): ReactNode => <Soon title="连接手机" {...props} />;
export const MemoryImport = ({ onClose }: MemoryImportProps): ReactNode => (
  <Soon title="导入记忆" onClose={onClose} />
);
export const Watch = ({ onClose }: WatchProps): ReactNode => <Soon title="看它操作" onClose={onClose} />;

/** The first-run guide would cover the window: it is done at once. */
export function Onboarding({ onDone }: OnboardingProps): ReactNode {
  const [, { storage }] = useStore(() => undefined);
  // biome-ignore lint/correctness/useExhaustiveDependencies: once
  useEffect(() => {
    markOnboarded(storage);
    onDone();
  }, []);
  return null;
}

export const ThreadPane = (_: { threadKey: string }): ReactNode => <aside />;
export const Inspector = (_: InspectorProps): ReactNode => <aside />;

const Soon = ({ title, onClose }: { title: string; onClose(): void }) => (
  <Sheet label={title} onClose={onClose}>
    <SheetFrame width={420}>
      <Empty title={title} note="这里还没做好" />
    </SheetFrame>
  </Sheet>
);
