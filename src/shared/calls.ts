// What a Bot's call of this computer is made of, from the gateway's request to the answer.

import type { destinationParameters } from "./commands.ts";
import type { Raw } from "./read.ts";
import type { ScreenPermissions } from "./records.ts";

export interface InvokeRequest {
  /** The gateway's id of the call; empty when it gave none. */
  id: string;
  command: string;
  params: Raw;
  timeoutMs: number;
  /**
   * "agent:<Bot>:<rest>", the conversation that calls. Empty where the gateway names it for others and not for this one;
   * missing where it never does.
   */
  sessionKey?: string;
}

/** The Bot that a session belongs to; empty when it has none. */
export const botOf = (sessionKey = ""): string => /^agent:([^:]*):/.exec(sessionKey)?.[1] ?? "";

const own = /^agent:[^:]+:(main$|group-[a-z\d]+$|(dashboard|subagent|cron|hook):)/;

/**
 * A Bot's chat, a room, a thread, a task or a routine: only the person speaks there. Others may write in any other
 * conversation, such as a group of a chat service, and nothing that the person allowed is for them.
 */
export const isOwnTalk = (sessionKey?: string): boolean => sessionKey === undefined || own.test(sessionKey);

/** For whom something is allowed, or kept: a Bot in all of the person's conversations, or any other one by itself. */
export const holderOf = (sessionKey?: string): string =>
  isOwnTalk(sessionKey) ? botOf(sessionKey) : `elsewhere:${sessionKey}`;

/** Who takes up the person's attention: a Bot for them, or for everybody else who writes to it. */
export const askerOf = (sessionKey?: string): string =>
  isOwnTalk(sessionKey) ? botOf(sessionKey) : `elsewhere:${botOf(sessionKey)}`;

export type InvokeResult = { ok: true; payload: unknown } | { ok: false; code: string; message: string };

/** Ends a call. The Bot gets the code and the sentence. */
export class Failure extends Error {
  readonly code: string;

  constructor(code: string, message: string) {
    super(message);
    this.name = "Failure";
    this.code = code;
  }
}

/** What the screen helper refused, or why it could not be asked. */
export class ScreenFailure extends Failure {
  override name = "ScreenFailure";
}

/** What is to become of a call by the person's settings. */
export type Plan =
  /** A quiet one leaves no trail; one under a lease was allowed together with the screen. */
  | { kind: "auto"; quiet?: true; lease?: true }
  | {
      kind: "ask";
      /** Asked every time: no answer covers the next call. */
      mustAsk: boolean;
      /** Why it stopped, for the person. */
      pause?: string;
      reason?: string;
      code?: string;
      /** The section of the settings that decides about it. */
      settings?: string;
    };

/** What an executor that takes long has to heed. */
export interface Going {
  /** So long the answer may take; then it tells how far the command has come. */
  ms: number;
  /** Fails once the call may not begin any more: its time is over, or the person has switched it off. */
  checkStill(): void;
}

/** Runs one command that is allowed, by the person's word or `unasked`. Its answer goes to the Bot, and so does a Failure. */
export type Executor = (
  params: Raw,
  sessionKey: string | undefined,
  unasked?: boolean,
  going?: Going,
) => unknown;

/** The client of the program that reads and operates other applications. */
export interface ScreenHelper {
  screenAvailable(): boolean;
  /** Fails with a ScreenFailure. */
  screenCall(command: string, params?: Raw, timeoutMs?: number): Promise<Raw>;
  screenAccess(): Promise<ScreenPermissions | null>;
}

/** What the shell's jobs know about a command before it runs. */
export interface ShellRules {
  /**
   * The parameters of a command as it will run, in the folder given or else where this Bot's last command ended. Fails
   * for what is no command.
   */
  shellCall(params: Raw, sessionKey?: string): Promise<Raw & { command: string; cwd: string }>;
  /** What is risky about a command in this folder, or, when it only reads, what it reads: with names in place of patterns. */
  shellRisk(command: string, folder: string): Promise<{ reason: string } | { plain: string }>;
  /** Settles once no command of this Bot runs; fails when that takes longer. */
  shellFree(sessionKey: string | undefined, ms: number): Promise<void>;
  /** Ends every command that runs for a Bot. */
  endCommands(): void;
  /** Forgets what the Bots ran: others of the same name are not to read it. */
  leaveShells(): void;
}

/** Everything that the bridge runs calls with. */
export interface Executors {
  /** By command; those of the categories screen and vault are the bridge's own. */
  commands: Readonly<Record<string, Executor>>;
  /** The parameters as the call will run. Fails for what can't be done in any case: nobody is asked about that. */
  prepared?(command: string, params: Raw): Raw;
  /** The call would change nothing, such as begin a recording while one runs. */
  isSoAlready?(command: string): boolean;
  /** The calendar, list or folder that a new entry will really go into, when the Bot names this one or none. */
  destinationOf(command: keyof typeof destinationParameters, named: string): Promise<string>;
  /** The recording of a meeting that runs was begun by somebody else than this Bot. */
  othersMeeting(sessionKey: string): boolean;
  /** The application that the person has before them, not counting this one. */
  appInFront(): Promise<{ id: string; name: string } | undefined>;
  shell: ShellRules;
  screen: ScreenHelper;
}
