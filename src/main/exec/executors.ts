import { join } from "node:path";
import { botOf, type Executors } from "../../shared/calls.ts";
import type { Clock } from "../../shared/clock.ts";
import { record, string } from "../../shared/read.ts";
import { checkRecorder, meetingCommands } from "../meeting/commands.ts";
import type { Meetings } from "../meeting/meeting.ts";
import type { Programs } from "../programs.ts";
import { createScreen } from "../screen/screen.ts";
import { appleCommands, appleDestinations, entryParams } from "./apple/apple.ts";
import { jxaRunner } from "./apple/jxa.ts";
import { appInFront } from "./apple/scripts.ts";
import { obsidianCommands } from "./obsidian/notes.ts";
import { createShell } from "./shell/jobs.ts";

interface ExecutorSetting {
  /** The application data folder of this person. */
  data: string;
  clock: Clock;
  platform: string;
  programs: Programs;
  meetings: Meetings;
  /** Obsidian's own list of vaults, where it isn't the usual one. */
  vaults?: string;
}

/** Everything that runs on this computer for the Bots. */
export function createExecutors({ data, clock, platform, programs, meetings, vaults }: ExecutorSetting) {
  const shell = createShell({ data, clock });
  const screen = createScreen({
    platform,
    app: programs.screenApp,
    folder: join(data, "computer-use"),
    open: programs.open,
    clock,
  });
  const ended = new AbortController();
  const jxa = jxaRunner(programs.osascript, undefined, ended.signal);
  const commands = {
    ...shell.commands,
    ...appleCommands(jxa, clock.now),
    ...obsidianCommands(vaults),
    ...meetingCommands(meetings, clock.now),
  };
  return {
    commands,
    prepared(command, params) {
      if (command.startsWith("meeting.")) checkRecorder(meetings);
      return entryParams(command, params, clock.now());
    },
    isSoAlready(command) {
      const running = command === "meeting.start" ? meetings.meetingState() : null;
      return running !== null && !running.over;
    },
    destinationOf: appleDestinations(jxa),
    othersMeeting: (sessionKey) => {
      const running = meetings.meetingState();
      return running !== null && !meetings.isBotsOwn(botOf(sessionKey));
    },
    async appInFront() {
      const { id, name } = record(await jxa(appInFront, { pid: process.pid }).catch(() => ({})));
      return string(id) ? { id: string(id), name: string(name) } : undefined;
    },
    shell: shell.rules,
    screen,
    /** Ends what would outlive the application. */
    stop() {
      ended.abort();
      shell.stop();
      screen.stopScreen();
    },
  } satisfies Executors & { stop(): void };
}
