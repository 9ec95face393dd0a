import { type ChildProcess, spawn } from "node:child_process";
import { randomUUID } from "node:crypto";
import { existsSync, readFileSync, rmSync } from "node:fs";
import { stat } from "node:fs/promises";
import { homedir, tmpdir, userInfo } from "node:os";
import { basename, join, resolve } from "node:path";
import {
  type Executor,
  Failure,
  type Going,
  holderOf,
  isOwnTalk,
  type ShellRules,
} from "../../../shared/calls.ts";
import { type Clock, wait } from "../../../shared/clock.ts";
import { number, type Raw, string, worded } from "../../../shared/read.ts";
import { bounded } from "../bounded.ts";
import { type Look, openLook } from "../look.ts";
import { readingGit, standInFor } from "./git-settings.ts";
import { membersOf } from "./group.ts";
import { Output, type OutputPage } from "./output.ts";
import { judge, type Plain } from "./risk.ts";

interface Job {
  id: string;
  child: ChildProcess;
  output: Output;
  state: "running" | "exited" | "cancelled";
  started: number;
  ended?: number;
  /** What it leaves running in the background goes on. */
  keep: boolean;
  /** The person was not asked: it ends with the application. */
  unasked: boolean;
  exit: Promise<void>;
  /** It has ended, and nothing that it left running can write any more. */
  silent: Promise<void>;
}

/** What a Bot has running and ran here. No other Bot reads or stops it, or finds itself in its folder. */
interface Terminal {
  readonly jobs: Map<string, Job>;
  /** Where the last command ended. */
  folder: string;
}

export interface JobView extends OutputPage {
  jobId: string;
  state: Job["state"];
  exitCode?: number;
  /** Since the start. */
  seconds: number;
  background?: { pids: number[] };
}

interface ShellSetting {
  /** The application's own data folder, which no command reads unasked. */
  data: string;
  clock: Clock;
  home?: string;
  environment?: NodeJS.ProcessEnv;
  platform?: string;
  look?: Look;
}

/** Nobody waits longer for a command. */
const unhurried: Going = { ms: 60_000, checkStill: () => {} };
const mostOutput = 4_000_000;
/** Of a job that is over, once so many others have begun. */
const mostRemembered = 64_000;
const remembered = 5;
const mostJobs = 100;
/** What it wrote last may be read only after its end. */
const lastWords = 300;
/** A person can't judge more, and the system hands on no more to a program. */
const mostCommand = 30_000;

/** The system ends what nobody asked for and nobody waits for any more. */
const endsItself = "ulimit -t 300; ";
const searches = "RIPGREP_CONFIG_PATH";
/** Only what was judged may take it for its repository, and not what the shell runs first for the person. */
const repository = 'test -z "$HALVEX_GIT" || export GIT_COMMON_DIR="$HALVEX_GIT"; ';

interface Language {
  /** Runs the command, which comes as data, and tells the folder that it ends in: the next one begins there. */
  run: string;
  /**
   * Before what nobody was asked about: the folder's own programs don't pass for those that only read, and none has
   * settings to look further than its words say.
   */
  read: string;
}

const wrapper = `cd "$HALVEX_CWD" 2>/dev/null; eval "$HALVEX_COMMAND"; `;
const posix: Language = {
  run: `${wrapper}HALVEX_CODE=$?; pwd >| "$HALVEX_STATE"; exit $HALVEX_CODE`,
  read: `case ":$PATH:" in *:[!/]*) PATH=$(printf %s "$PATH" | /usr/bin/tr : '\\n' | /usr/bin/grep '^/' | /usr/bin/paste -sd : -);; esac; export ${searches}=; ${repository}${endsItself}`,
};
const fish: Language = {
  run: `${wrapper}set HALVEX_CODE $status; pwd > "$HALVEX_STATE"; exit $HALVEX_CODE`,
  read: `set PATH (string match -- '/*' $PATH); set -gx ${searches} ""; ${repository}${endsItself}`,
};

function loginShell({ SHELL = "" }: NodeJS.ProcessEnv): [program: string, language: Language] {
  if (basename(SHELL) === "fish") return [SHELL, fish];
  if (/^(ba|z|k|da)?sh$/.test(basename(SHELL))) return [SHELL, posix];
  return [existsSync("/bin/zsh") ? "/bin/zsh" : "/bin/sh", posix];
}

/** What a Mac's programs take for the letters of a text when nothing tells them, as when the Dock started them. */
const letters = ({ LC_ALL, LC_CTYPE, LANG }: NodeJS.ProcessEnv, platform: string): NodeJS.ProcessEnv =>
  platform === "darwin" && !LC_ALL && !LC_CTYPE && !LANG ? { LC_CTYPE: "UTF-8" } : {};

const isFolder = (path: string): Promise<boolean> =>
  stat(path).then(
    (found) => found.isDirectory(),
    () => false,
  );

/** Runs commands in the person's login shell, one at a time for each Bot. */
export function createShell({
  data,
  clock,
  home = homedir(),
  environment = process.env,
  platform = process.platform,
  look = openLook(),
}: ShellSetting): {
  rules: ShellRules;
  commands: Record<"shell.run" | "shell.wait" | "shell.cancel", Executor>;
  /** Ends what nobody was asked about, which would outlive the application. */
  stop(): void;
} {
  const terminals = new Map<string, Terminal>();
  /** Counts how often all commands were ended: what was about to begin then doesn't. */
  let ended = 0;
  const user = environment.USER || userInfo().username;

  function terminalOf(sessionKey?: string): Terminal {
    const holder = holderOf(sessionKey);
    const terminal = terminals.get(holder) ?? { jobs: new Map(), folder: home };
    terminals.set(holder, terminal);
    return terminal;
  }

  const runningIn = ({ jobs }: Terminal) => [...jobs.values()].filter(({ state }) => state === "running");

  function checkFree(terminal: Terminal): void {
    if (runningIn(terminal).length > 0)
      throw new Failure("BUSY", "上一条命令还在跑，先 shell.wait 或 shell.cancel");
  }

  const judgeIn = (folder: string, command: string) => judge(command, { folder, home, user, data }, look);

  /** What only reads, as it stands now: another command may have changed what it would find. */
  async function readOnly(command: string, folder: string) {
    const judged = await judgeIn(folder, command);
    if ("plain" in judged) return judged;
    throw new Failure("UNAVAILABLE", "这条命令要读的东西刚刚变了，所以没有执行。\n下一步：重试");
  }

  async function checkFolder(path: string): Promise<void> {
    // One that doesn't answer may still be there.
    if (!(await look((disk) => disk.isFolder(path)).catch(() => true)))
      throw new Failure("NO_DIRECTORY", `没有这个目录：${path}`);
  }

  const rules: ShellRules = {
    async shellCall(params, sessionKey) {
      const command = string(params.command).trim();
      if (!command || command.includes("\0")) throw new Failure("INVALID_INPUT", "command 要填");
      const cwd = string(params.cwd).replace(/^~(?=\/|$)/, home);
      if (command.length + cwd.length > mostCommand)
        throw new Failure("INVALID_INPUT", `command 最多 ${mostCommand} 个字，长的分几次来`);
      const { folder } = terminalOf(sessionKey);
      const where = resolve((await isFolder(folder)) ? folder : home, cwd);
      // Others learn only after a yes which folders there are.
      if (isOwnTalk(sessionKey)) await checkFolder(where);
      return { ...params, command, cwd: where };
    },
    shellRisk: (command, folder) => judgeIn(folder, command),
    async shellFree(sessionKey, ms) {
      const ended = runningIn(terminalOf(sessionKey)).map(({ exit }) => exit);
      if (ended.length > 0) await Promise.race([Promise.all(ended), wait(clock, ms)]);
      checkFree(terminalOf(sessionKey));
    },
    endCommands() {
      ended += 1;
      for (const job of [...terminals.values()].flatMap(runningIn)) void endJob(job);
    },
    leaveShells: () => terminals.clear(),
  };

  const living = (job: Job) =>
    job.ended === undefined ? [] : membersOf(job.child.pid!, job.ended, clock.now());

  async function view(job: Job, offset?: number): Promise<JobView> {
    const pids = job.keep ? await living(job) : [];
    return {
      jobId: job.id,
      state: job.state,
      ...(job.child.exitCode !== null && { exitCode: job.child.exitCode }),
      ...job.output.page(offset),
      seconds: Math.round((clock.now() - job.started) / 100) / 10,
      ...(pids.length > 0 && { background: { pids } }),
    };
  }

  /** Reaches all that the job started; never a stranger who got its number since. */
  async function signal(job: Job, name: NodeJS.Signals): Promise<void> {
    if (job.ended !== undefined && (await living(job)).length === 0) return;
    try {
      process.kill(-job.child.pid!, name);
    } catch {
      // it ended by itself
    }
  }

  async function endJob(job: Job): Promise<void> {
    if (job.state === "running") job.state = "cancelled";
    await signal(job, "SIGTERM");
    clock.after(2000, () => void signal(job, "SIGKILL"));
  }

  /** Until the job has ended and its last words have come, or the time is over. */
  const until = (job: Job, ms: number) =>
    Promise.race([job.silent, job.exit.then(() => wait(clock, lastWords)), wait(clock, Math.max(0, ms))]);

  function begin(terminal: Terminal, command: string, folder: string, keep: boolean, judged?: Plain): Job {
    const { jobs } = terminal;
    for (const old of [...jobs.values()].slice(0, -remembered)) old.output.keep(mostRemembered);
    for (const id of [...jobs.keys()].slice(0, -mostJobs)) jobs.delete(id);
    const unasked = judged !== undefined;
    const id = randomUUID().slice(0, 8);
    const state = join(tmpdir(), `halvex-shell-${id}`);
    const standIn = `${state}-git`;
    const repository = judged?.repository;
    if (repository?.shared) standInFor(repository, standIn);
    const [program, { run, read }] = loginShell(environment);
    const child = spawn(program, ["-l", "-c", run], {
      cwd: folder,
      detached: true,
      stdio: ["ignore", "pipe", "pipe"],
      env: {
        ...environment,
        ...letters(environment, platform),
        ...(repository && { ...readingGit(), HALVEX_GIT: repository.shared && standIn }),
        HALVEX_COMMAND: unasked ? read + judged.plain : command,
        HALVEX_CWD: folder,
        HALVEX_STATE: state,
        HALVEX_AGENT: "1",
        PAGER: "cat",
        NO_COLOR: "1",
        TERM: "dumb",
      },
    });
    const output = new Output(mostOutput);
    for (const stream of [child.stdout, child.stderr])
      stream.on("data", (chunk: Buffer) => output.append(chunk));
    const exit = new Promise<void>((done) => {
      child.once("error", ({ message }) => {
        output.append(Buffer.from(message));
        end();
        done();
      });
      child.once("exit", () => {
        end();
        done();
      });
    });
    const silent = new Promise<void>((done) => child.once("close", () => done()));
    const started = clock.now();
    const job: Job = { id, child, output, state: "running", started, keep, unasked, exit, silent };

    function end(): void {
      if (job.state === "running") job.state = "exited";
      job.ended = clock.now();
      try {
        terminal.folder = readFileSync(state, "utf8").trim() || terminal.folder;
      } catch {
        // it ended before it could say where
      }
      for (const path of [state, standIn]) rmSync(path, { force: true, recursive: true });
      if (!keep) clock.after(5000, () => void signal(job, "SIGTERM"));
    }

    jobs.set(id, job);
    return job;
  }

  /** The Bot's job of this id; without one, its latest, which is the one that runs. */
  function jobOf({ jobId }: Raw, sessionKey?: string): Job {
    const id = worded(jobId);
    const { jobs } = terminalOf(sessionKey);
    const job = id ? jobs.get(id) : [...jobs.values()].at(-1);
    if (!job) throw new Failure("NO_JOB", "没有这个 jobId");
    return job;
  }

  return {
    rules,
    stop() {
      for (const job of [...terminals.values()].flatMap(({ jobs }) => [...jobs.values()]))
        if (job.ended === undefined && (job.unasked || job.state === "cancelled"))
          void signal(job, "SIGKILL");
    },
    commands: {
      async "shell.run"(params, sessionKey, unasked, { ms } = unhurried) {
        const [before, endsAt] = [ended, clock.now() + ms];
        const { command, cwd: folder } = await rules.shellCall(params, sessionKey);
        if (!isOwnTalk(sessionKey)) await checkFolder(folder);
        const terminal = terminalOf(sessionKey);
        checkFree(terminal);
        const judged = unasked ? await readOnly(command, folder) : undefined;
        checkFree(terminal);
        if (ended !== before) throw new Failure("DENIED", "用户刚刚停掉了这台电脑上的命令，所以没有执行");
        const job = begin(
          terminal,
          command,
          judged?.folder ?? folder,
          params.keepBackground === true,
          judged,
        );
        await until(job, Math.min(1000 * bounded(params.wait, 0, 60, 10), endsAt - clock.now()));
        return view(job);
      },
      async "shell.wait"(params, sessionKey, _, { ms } = unhurried) {
        const job = jobOf(params, sessionKey);
        const offset = number(params.offset);
        if (offset === undefined) await until(job, Math.min(1000 * bounded(params.seconds, 0, 60, 10), ms));
        return view(job, offset);
      },
      async "shell.cancel"(params, sessionKey) {
        const job = jobOf(params, sessionKey);
        await endJob(job);
        await until(job, 2000);
        return view(job);
      },
    },
  };
}
