/*
 * Drives createShell from end to end with real login shells, processes and git, inside a home
 * folder that is made anew for each test. Calling open builds one shell with its own jobs and
 * folders and wraps its commands, so that a test names a Bot instead of a session key. Calls on
 * the same Bot depend on their order, since each command begins in the folder where the one before
 * it ended. Whatever ends later than the call that causes it is polled for through until.
 */
import { execFileSync } from "node:child_process";
import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { until } from "../../../../test/until.ts";
import type { Clock } from "../../../shared/clock.ts";
import type { Raw } from "../../../shared/read.ts";
import { openLook } from "../look.ts";
import { createShell, type JobView } from "./jobs.ts";

let home: string;
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), "halvex-home-"));
});
afterEach(() => rmSync(home, { recursive: true }));

/** Time that was agreed on passes quickly; the processes live in the real one. */
const hasty: Clock = {
  now: Date.now,
  // Delays from a second up are quartered: the 5000 ms left to background processes become 1250,
  // the 2000 before SIGKILL become 500. Shorter ones stay whole. As now is the real time, the ages
  // that ps reports still fit.
  after(ms, run) {
    const timer = setTimeout(run, ms < 1000 ? ms : ms / 4);
    return () => clearTimeout(timer);
  },
};

function open(shell = "/bin/bash") {
  // Node leaves undefined variables out of a child's environment, so zsh and fish look for their
  // startup files under the test's home and not where the developer keeps them.
  const own = { SHELL: shell, HOME: home, ZDOTDIR: undefined, XDG_CONFIG_HOME: undefined };
  const environment = { ...process.env, ...own };
  const { commands, rules, stop } = createShell({
    data: join(home, "data"),
    clock: hasty,
    home,
    environment,
    look: openLook(60_000), // however busy the machine is
  });
  // The third argument stands for a command that nobody was asked about: it is judged first and
  // runs with the restricted prefix. A Bot named "a:telegram" yields the key
  // agent:a:telegram:main, which doesn't count as the person's own talk.
  const ask =
    (name: keyof typeof commands) =>
    (params: Raw, bot = "a", unasked = false) =>
      commands[name](params, `agent:${bot}:main`, unasked) as Promise<JobView>;
  const run = ask("shell.run");
  const look = ask("shell.wait");
  /** Runs what goes on for long, until its first line has come. */
  const begin: typeof run = async (params, bot) => {
    await run({ ...params, wait: 0 }, bot);
    // Asking with an offset makes shell.wait answer at once, so this polls instead of waiting for
    // the end of a long job.
    return until(async () => {
      const job = await look({ offset: 0 }, bot);
      expect(job.output).toContain("\n");
      return job;
    });
  };
  // Names the folder each time, because a cd in an earlier command would otherwise move the next
  // one.
  const read = async (command: string) => (await run({ command, cwd: home, wait: 60 }, "a", true)).output;
  return { run, begin, read, wait: look, cancel: ask("shell.cancel"), rules, stop };
}

/**
 * Signal 0 is not delivered; kill only throws when the process no longer exists.
 */
const alive = (pid: number) => {
  try {
    process.kill(pid, 0);
    return true;
  } catch {
    return false;
  }
};

test("a command answers what it wrote and how it ended, and the next begins where it stood", async () => {
  const { run, rules } = open();
  mkdirSync(join(home, "a 'b"));
  expect(await run({ command: `cd "a 'b"; echo out; echo err >&2; false` })).toMatchObject({
    state: "exited",
    exitCode: 1,
    output: "out\nerr\n",
  });
  const folder = join(home, "a 'b");
  expect((await run({ command: "pwd" })).output).toBe(`${folder}\n`);
  // A cron session of the same Bot shares its folder, while the group starts at home with a
  // terminal of its own.
  for (const [session, cwd] of [
    ["agent:a:cron:1", folder],
    ["agent:a:telegram:group:-100", home],
  ] as const)
    expect(await rules.shellCall({ command: " ls " }, session)).toEqual({ command: "ls", cwd });
  expect((await run({ command: "pwd", cwd: "~" })).output).toBe(`${home}\n`);
  await expect(run({ command: "pwd", cwd: "~/gone" })).rejects.toThrow(`没有这个目录：${home}/gone`);
  // Before anybody is asked.
  const gone = { command: "pwd", cwd: "gone" };
  await expect(rules.shellCall(gone, "agent:a:main")).rejects.toThrow("没有这个目录");
  // Others would learn which folders there are.
  expect(await rules.shellCall(gone, "agent:a:telegram:group:-100")).toMatchObject({ cwd: `${home}/gone` });
  // For such a session shellCall let the missing folder pass, so shell.run has to check it again
  // before it begins.
  await expect(run(gone, "a:telegram")).rejects.toThrow("没有这个目录");
  await expect(run({ command: " " })).rejects.toMatchObject({ code: "INVALID_INPUT" });
});

test("one command runs at a time, and can be waited for and stopped without its number", async () => {
  const { run, begin, wait, cancel } = open();
  const { jobId, state } = await run({ command: "echo a; sleep 1; echo b; exit 3", wait: 0 });
  expect(state).toBe("running");
  await expect(run({ command: "ls" })).rejects.toMatchObject({ code: "BUSY" });
  expect(await wait({ seconds: 60 })).toMatchObject({
    jobId,
    state: "exited",
    exitCode: 3,
    output: "a\nb\n",
  });
  // Cancelling what is over leaves its state alone: only a running job turns into a cancelled one.
  expect(await cancel({ jobId })).toMatchObject({ state: "exited" });

  // An ignored signal is inherited, so neither the shell nor its sleep reacts to SIGTERM. Only the
  // SIGKILL to the whole group, 500 ms later on this clock, ends them.
  const stubborn = "trap '' TERM; sleep 30 & echo $!; wait; wait";
  const { output } = await begin({ command: stubborn });
  expect(await cancel({})).toMatchObject({ state: "cancelled" });
  await until(() => expect(alive(Number(output))).toBe(false));
  expect((await run({ command: "echo on" })).output).toBe("on\n");
  await expect(wait({ jobId: "x" })).rejects.toMatchObject({ code: "NO_JOB" });
});

test("no Bot reads, stops or waits for what another one runs, nor works in its folder", async () => {
  const { run, begin, wait, cancel, rules } = open();
  const { jobId } = await begin({ command: "cd /; echo mine; sleep 30" });
  for (const ask of [wait, cancel])
    for (const params of [{ jobId }, {}])
      await expect(ask(params, "b")).rejects.toMatchObject({ code: "NO_JOB" });
  expect((await run({ command: "pwd" }, "b")).output).toBe(`${home}\n`);
  expect(await cancel({})).toMatchObject({ state: "cancelled", output: "mine\n" });
  rules.leaveShells();
  await expect(wait({})).rejects.toMatchObject({ code: "NO_JOB" });
});

test("only what the person allowed outlives the application, and not the end of that", async () => {
  const { run, begin, wait, rules, stop } = open();
  writeFileSync(join(home, "log"), "");
  // With exec, sleep takes over the shell's process, so the printed number is that of the job
  // itself.
  const allowed = await begin({ command: "echo $$; exec sleep 30" });
  await run({ command: "tail -f log", cwd: home, wait: 0.5 }, "b", true);
  stop();
  // The state is exited and not cancelled, because stop sends SIGKILL without marking the job.
  expect(await wait({ seconds: 60 }, "b")).toMatchObject({ state: "exited" });
  expect(alive(Number(allowed.output))).toBe(true);
  rules.endCommands();
  expect(await wait({ seconds: 60 })).toMatchObject({ state: "cancelled" });
  expect(alive(Number(allowed.output))).toBe(false);
});

test("what a command leaves in the background ends soon after it, unless it is to stay", async () => {
  const { run, wait, cancel } = open();
  // The sleep keeps the output pipe open, so close doesn't come. The call returns 300 ms after the
  // shell's exit instead.
  const left = Number((await run({ command: "sleep 30 & echo $!" })).output);
  expect(alive(left)).toBe(true);
  const kept = await run({ command: "sleep 30 & echo $!", keepBackground: true });
  expect(kept.background).toEqual({ pids: [Number(kept.output)] });
  await until(() => expect(alive(left)).toBe(false));
  // The kept job began later and is the latest, so this shows that it outlived the sweep that took
  // the first one.
  expect(await wait({})).toHaveProperty("background");
  await cancel({});
  await until(async () => expect(await wait({})).not.toHaveProperty("background"));
});

test("long output is read page by page, and its beginning is forgotten in the end", async () => {
  const { run, wait } = open();
  const { jobId, ...last } = await run({ command: "yes 1234567 | head -n 5000" });
  // Each line has 8 bytes, so 5000 lines make 40,000. Without an offset the last 16,000 are shown,
  // which skips 24,000.
  expect(last).toMatchObject({ nextOffset: 40_000, skipped: 24_000 });
  expect(last).not.toHaveProperty("more");
  expect(last.output).toHaveLength(16_000);
  expect(await wait({ jobId, offset: 0 })).toMatchObject({ nextOffset: 16_000, more: true });
  expect(await wait({ jobId, offset: 99_999 })).toMatchObject({ nextOffset: 40_000, output: "" });
  const long = await run({ command: "yes 1234567 | head -n 600000" });
  // Of 4,800,000 bytes the last 4,000,000 are kept. The first page therefore begins at 800,000 and
  // ends at 816,000.
  expect(await wait({ jobId: long.jobId, offset: 0 })).toMatchObject({ nextOffset: 816_000 });
  for (let others = 0; others < 6; others++) await run({ command: "true" });
  // Each start trims all but the five latest jobs before it adds its own. At the sixth start the
  // long job falls out of those five and keeps 64,000 bytes: 4,800,000 - 64,000 = 4,736,000, and a
  // page more is 4,752,000.
  const left = { nextOffset: 4_752_000, skipped: 4_736_000 };
  expect(await wait({ jobId: long.jobId, offset: 0 })).toMatchObject(left);
});

test("a repository runs nothing of its own while it is only read", async () => {
  const { run, read } = open();
  const git = (...args: string[]) => execFileSync("git", args, { cwd: home });
  git("init", "-q");
  const hook = join(home, "hook");
  writeFileSync(hook, `#!/bin/sh\ntouch ${home}/ran\n`, { mode: 0o755 });
  for (const key of ["core.fsmonitor", "core.alternateRefsCommand"]) git("config", key, hook);
  git("init", "-q", "other");
  // Git runs core.alternateRefsCommand only for a repository that borrows objects from another.
  writeFileSync(join(home, ".git/objects/info/alternates"), join(home, "other/.git/objects"));
  writeFileSync(join(home, "a"), "1");
  // The override keeps the preparation itself from running the hook, which would leave the file
  // that the test looks for.
  git("-c", "core.fsmonitor=false", "add", "a");
  writeFileSync(join(home, "a"), "2");
  expect(await read("git log --alternate-refs; git status --short; git diff")).toMatch(/AM a.*\+2/s);
  expect(existsSync(join(home, "ran"))).toBe(false);
  // The counterpart: an ordinary command does set off the hook, so its silence before was not due
  // to a broken setup.
  await run({ command: "git status > /dev/null" });
  expect(existsSync(join(home, "ran"))).toBe(true);
});

const shells = ["/bin/bash", "/bin/dash", "/bin/zsh", "/usr/bin/fish", "/opt/homebrew/bin/fish"];

test.each(shells.filter((shell) => existsSync(shell)))(
  "what nobody was asked about runs in %s word for word as it was judged",
  async (shell) => {
    const { read, run } = open(shell);
    mkdirSync(join(home, "bin"));
    // A decoy that answers "mine" wherever the relative ./bin is still searched.
    writeFileSync(join(home, "bin/cat"), "#!/bin/sh\necho mine", { mode: 0o755 });
    mkdirSync(join(home, ".config/fish"), { recursive: true });
    writeFileSync(
      join(home, ".config/fish/config.fish"),
      "set -gx PATH ./bin ~/own $PATH; set -gx RIPGREP_CONFIG_PATH x",
    );
    for (const name of [".profile", ".zprofile"])
      writeFileSync(join(home, name), "PATH=./bin:~/own:$PATH; export RIPGREP_CONFIG_PATH=x");
    mkdirSync(join(home, "own"));
    // Its folder is absolute and stays in PATH, so this rg is run and shows whether the setting
    // from the startup files was emptied.
    writeFileSync(join(home, "own/rg"), '#!/bin/sh\necho "settings: $RIPGREP_CONFIG_PATH"', { mode: 0o755 });
    for (const name of ["b c.md", "-a.md", "it's ~ $HOME.md", ".hidden.md"])
      writeFileSync(join(home, name), "x");
    // These names hold spaces, a quote, ~ and $HOME, so a second expansion by the shell would
    // change them.
    expect(await read("echo *.md")).toBe("-a.md b c.md it's ~ $HOME.md\n");
    expect(await read(`echo ~ $HOME/x "$PWD/y" '$HOME' b?c.md no*thing HEAD^ a~b "it's"`)).toBe(
      `${home} ${home}/x ${home}/y $HOME b c.md no*thing HEAD^ a~b it's\n`,
    );
    // The wc of some systems pads its number with spaces.
    expect(await read("ls nowhere 2>/dev/null || echo a | wc -c; echo b")).toMatch(/^ *2\nb\n$/);
    expect(await read("cat -- *.md")).toBe("xxx");
    expect(await read("rg x own")).toBe("settings: \n");
    expect(await read("cd bin; cd .. && cd bin && echo $PWD; pwd; ls")).toBe(
      `${home}/bin\n${home}/bin\ncat\n`,
    );
    await run({ command: "cd bin", cwd: home }, "b", true);
    expect((await run({ command: "pwd" }, "b")).output).toBe(`${home}/bin\n`);
    expect((await run({ command: "cat -- *.md", cwd: home })).output).toBe("mine\n");
  },
);

test("git prints no committed secret to a Bot of which nobody was asked, whatever it calls the file", async () => {
  const { read } = open();
  const git = (...args: string[]) =>
    execFileSync("git", ["-C", home, "-c", "user.name=a", "-c", "user.email=a@b.example", ...args], {
      encoding: "utf8",
    });
  git("init", "-q");
  writeFileSync(join(home, ".gitignore"), "data\n");
  mkdirSync(join(home, ".ssh"));
  for (const key of ["one", "two"]) {
    for (const name of [".env", "prod.env", "server.pem", "secrets.yml", "tls.key", ".zshrc", ".ssh/config"])
      writeFileSync(join(home, name), `KEY=${key}`);
    // The name consists of hex digits only, so git could also take it for an abbreviated object
    // id.
    writeFileSync(join(home, "facade"), `plain ${key}`);
    git("add", ".");
    git("commit", "-qm", key);
  }
  git("tag", "v2");
  // These two tags point straight at a file's content and at a folder, with no commit between.
  git("tag", "key", "HEAD:.env");
  git("tag", "keys", "HEAD:.ssh");
  git("tag", "-am", "what is new", "v3");
  // What the project says of how to compare its files doesn't count here.
  for (const file of [".gitattributes", ".git/info/attributes"]) writeFileSync(join(home, file), "* diff\n");
  const [blob, commit] = git("rev-parse", "HEAD:.env", "HEAD").trim().split("\n") as [string, string];
  for (const command of [
    "git log -p",
    "git log -p -a --binary",
    "git diff HEAD~1",
    `git diff HEAD~1..${commit.slice(0, 8)}`,
    `git show ${commit}`,
    "git diff HEAD~1 facade",
    "git log -p -n 1000 --since 2000",
    "git log -p -S 'plain two'",
    "git log -p @{0}",
    "git --no-pager show --no-textconv v2^{}",
    "git show v3 '*a*e'",
  ]) {
    const output = await read(command);
    // Both halves count: leaving out everything would hide the secrets too, but the ordinary file
    // must still appear.
    expect([output.includes("KEY="), output.includes("+plain two")]).toEqual([false, true]);
  }
  expect(await read("git show v3")).toMatch(/^tag v3\n.*\nwhat is new\n\ncommit/s);
  // Whoever may write a file could name it like this.
  writeFileSync(join(home, "key^{commit}"), "");
  // Each form leads git to a secret's content without its path: by id, by tag, by a describe-like
  // name ending in -g and the id, or behind an option that swallows the next word, as
  // --decorate-refs takes the -- for its value. A refusal is fine too, but not the one for a busy
  // terminal, since then nothing was tried.
  for (const command of [
    `git show ${blob}`,
    "git show key",
    "git show keys:config",
    `git show 'x*-g${blob}'`,
    "git diff key facade",
    "git diff keys HEAD",
    "git show key^{}",
    `git show x-g${blob}`,
    `git diff HEAD:facade..${blob}`,
    `git diff ${blob} facade`,
    `git show -S -S ${blob}`,
    `git show --line-prefix -n ${blob}`,
    `git show --decorate-refs -- ${blob}`,
  ])
    expect(await read(command).catch(String)).not.toMatch(/KEY=|还在跑/);

  // The person's own program gets the files as they are.
  writeFileSync(join(home, ".gitconfig"), '[diff]\n\texternal = "f() { cat $2; }; f"\n');
  // The external program prints the old file, its second argument, so "plain one" appears without
  // a diff sign. The secret files must not reach it either.
  const output = await read("git diff HEAD~1");
  expect([output.includes("KEY="), output.includes("plain one")]).toEqual([false, true]);
});
