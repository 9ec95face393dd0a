import { type CSSProperties, type ReactNode, useEffect } from "react";
import type { Host } from "../../shared/channels.ts";
import type { Approval, TrailEntry } from "../../shared/records.ts";
import type { Asset, BotLine, ThreadLine, UserLine } from "../app/model/lines.ts";
import type { Listing } from "../app/model/listings.ts";
import type { PreviewSource } from "../app/model/preview.ts";
import type { DeviceUse } from "../app/model/steps.ts";
import { useStore } from "../app/store/store.ts";
import { markOnboarded } from "./app/first-run.ts";
import { Button } from "./kit/Button.tsx";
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

export interface ThreadListProps {
  bot: string;
  onClose(): void;
}

export interface HotelPageProps {
  listing: Listing;
  /** -1 for all. */
  index: number;
  /** No reply is in progress. */
  live: boolean;
  onBack(): void;
  onPick(index: number): void;
  onSend(text: string): void;
}

export interface MediaViewerProps {
  chat: string;
  line: UserLine | BotLine;
  /** Where to begin: a file of the Bot's line, or a place among `visualsOf` the person's. */
  at: Asset | number;
  autoPlay: boolean;
  onClose(): void;
}

export interface PreviewProps {
  source: PreviewSource;
  onClose(): void;
}

export interface ReplyThreadsProps {
  bot: string;
  line: string;
  side: "bot" | "user";
}

export const ThreadList = (_: ThreadListProps): ReactNode => null;
export const ThreadCard = ({ line }: { line: ThreadLine; bot: string }): ReactNode => (
  <Plain>{line.title}</Plain>
);
export const ReplyThreads = (_: ReplyThreadsProps): ReactNode => null;
export const RoutineTag = (_: { bot: string; routine: string }): ReactNode => null;
export const MeetingBar = (_: { bot: string; onProblem(text: string): void }): ReactNode => null;
export const MediaViewer = (_: MediaViewerProps): ReactNode => null;
export const Preview = (_: PreviewProps): ReactNode => null;
export const HotelPage = (_: HotelPageProps): ReactNode => null;
export const DeviceCard = ({ use }: { use: DeviceUse; onSettings(): void }): ReactNode => (
  <Plain>{use.command}</Plain>
);
export const TrailLine = ({ title }: Pick<TrailEntry, "outcome" | "title">): ReactNode => (
  <Plain>{title}</Plain>
);

/** Enough to go on: yes, no, or one of the choices. */
export function ApprovalCard({ approval }: { approval: Approval }): ReactNode {
  const [, store] = useStore(() => undefined);
  const { title, detail, code, candidates, form } = approval;
  const allow = (choice?: string) =>
    store.decide(approval, { decision: "once", ...(choice !== undefined && { choice }) });
  return (
    <Plain>
      <b>{title}</b>
      {detail && <p>{detail}</p>}
      {code && <pre style={{ margin: 0, whiteSpace: "pre-wrap" }}>{code}</pre>}
      <Choices>
        {candidates?.map(({ id, label }) => (
          <Button key={id} size={28} onClick={() => allow(id)}>
            {label}
          </Button>
        ))}
        {!candidates && !form && (
          <Button tone="main" size={28} onClick={() => allow()}>
            允许一次
          </Button>
        )}
        <Button size={28} onClick={() => store.decide(approval, { decision: "deny" })}>
          拒绝
        </Button>
      </Choices>
    </Plain>
  );
}

const plain: CSSProperties = {
  display: "grid",
  gap: 8,
  width: "fit-content",
  maxWidth: 440,
  padding: "12px 14px",
  borderRadius: "var(--r-xl)",
  boxShadow: "inset 0 0 0 1px var(--line)",
  overflowWrap: "anywhere",
};

const Plain = ({ children }: { children: ReactNode }) => <div style={plain}>{children}</div>;

const Choices = ({ children }: { children: ReactNode }) => (
  <div style={{ display: "flex", flexWrap: "wrap", gap: 8 }}>{children}</div>
);

export interface Dictation {
  on: boolean;
  stop(): void;
}

export interface DictationOptions {
  /** What stands in the field. */
  base(): string;
  write(text: string): void;
  done?(): void;
  fail(message: string): void;
}

const silent: Dictation = { on: false, stop() {} };

/** Lets what the person says flow into a field. */
export const useDictation = (_host: Host, _options: DictationOptions): Dictation => silent;
export const DictateButton = (_: { dictation: Dictation; className?: string }): ReactNode => null;
export const DictateBar = (_: { dictation: Dictation }): ReactNode => null;

export const ThreadPane = (_: { threadKey: string }): ReactNode => <aside />;
export const Inspector = ({ onClose }: InspectorProps): ReactNode => (
  <aside style={{ flex: "0 0 320px", background: "var(--page)", boxShadow: "inset 0.5px 0 var(--line)" }}>
    <ToCome title="资料" onClose={onClose} />
  </aside>
);

const Soon = ({ title, onClose }: { title: string; onClose(): void }) => (
  <Sheet label={title} onClose={onClose}>
    <SheetFrame width={420}>
      <ToCome title={title} onClose={onClose} />
    </SheetFrame>
  </Sheet>
);

const ToCome = ({ title, onClose }: { title: string; onClose(): void }) => (
  <Empty title={title} note="这里还没做好">
    <Button onClick={onClose}>关闭</Button>
  </Empty>
);
