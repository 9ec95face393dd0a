import { expect, test } from "vitest";
import type { Host } from "../../../shared/channels.ts";
import type { Approval, Decision } from "../../../shared/records.ts";
import { unheard } from "../../../shared/unheard.ts";
import { heldClock } from "../../demo/world/held-clock.ts";
import { stillOpen } from "../model/approvals.ts";
import { newTurn } from "../model/live.ts";
import { covers } from "../model/turn-scope.ts";
import { memoryStorage } from "../surroundings/surroundings.ts";
import { createApprovals } from "./approvals.ts";
import type { Approvals, Whole } from "./concerns.ts";
import { createCore } from "./core.ts";
import type { StoreState } from "./state.ts";

const chat = "agent:writer:main";
const now = Date.UTC(2026, 10, 27, 3);

const card = (id: string, more: Partial<Approval> = {}): Approval => ({
  id,
  sessionKey: chat,
  command: "files.read",
  category: "files",
  title: "读文件",
  expiresAt: now + 120_000,
  ...more,
});
const onScreen = (id: string, app: string) => card(id, { command: "screen.click", category: "screen", app });

function open(storage = memoryStorage()) {
  const clock = heldClock(now);
  const told: [string, Decision["decision"]][] = [];
  let refusal = "";
  const host = {
    async decide(id: string, { decision }: Decision) {
      if (refusal) throw new Error(refusal);
      told.push([id, decision]);
    },
  } as Host;
  const core = createCore({ host, clock, storage, random: Math.random, uuid: () => "" }, {
    approvals: [],
    trails: [],
    missed: {},
    faults: {},
    live: { [chat]: newTurn(chat, now) },
    bots: [{ id: "writer" }, { id: "main" }],
    selection: "main",
  } as unknown as StoreState);
  const store: typeof core & Approvals = Object.assign(core, createApprovals(core as Whole));
  return {
    store,
    clock,
    told,
    refuse: (message: string) => {
      refusal = message;
    },
    shown: () => store.snapshot().approvals.map(({ id }) => id),
    trail: () => store.snapshot().trails.map(({ id }) => id),
  };
}

test("what is allowed for a turn covers the same kind until that turn ends", async () => {
  const { store, clock, told, shown } = open();
  const cards = [onScreen("1", "Safari"), onScreen("2", "safari"), onScreen("3", "Notes")];
  for (const one of cards) store.raise(one);
  await store.decide(cards[0]!, { decision: "turn" });
  store.raise(onScreen("4", "SAFARI"));
  store.raise({ ...onScreen("5", "Safari"), mustAsk: true });
  expect(shown()).toEqual(["3", "5"]);

  clock.pass(1);
  store.patch({ live: { [chat]: newTurn(chat, clock.now()) } });
  store.raise(onScreen("6", "Safari"));
  expect(shown()).toEqual(["3", "5", "6"]);
  // The turn is still seen to its end.
  await store.decide(onScreen("6", "Safari"), { decision: "turn" });
  store.tell("over", { key: chat });
  store.raise(onScreen("9", "Safari"));
  expect(shown()).toEqual(["3", "5", "9"]);
  const routine = { sessionKey: "agent:writer:cron:1" };
  expect([card("7"), card("8", routine)].map(store.inTurn)).toEqual([true, false]);
  expect(told).toEqual([
    ["1", "turn"],
    ["2", "turn"],
    ["4", "turn"],
    ["6", "turn"],
  ]);
});

test.each([
  ["make", "make test", true],
  ["git add a", "git commit -m 'reset'", true],
  ["npm test", "npm test", true],
  ["make", "find ~/Documents -delete", false],
  ["make", "make; x", false],
  ["make", "./make", false],
  ["git add a", "git reset --hard", false],
  ["git add a", "git checkout main", true],
  ["git add a", "git rebase -ix 'sh a' HEAD~1", false],
  ["git add a", "git grep -Osh x", false],
  ["git add a", "git submodule foreach sh a", false],
  ["git add a", "git checkout main a", false],
  ["git add a", "git checkout notes", false],
  ["git add a", "git branch -f main HEAD~9", false],
  ["git add a", "git remote set-url origin https://b.example", false],
  ["git add a", "git -C sub credential fill", false],
  ["git add a", "git -C sub pull", true],
  ["npm test", "npm run build", true],
  ["npm test", "npm publish", false],
  ["npm test", "npm ci", false],
  ["gh pr list", "gh pr view 1", true],
  ["gh pr list", "gh gist create a", false],
  ["curl https://a.example", "curl -s https://a.example/b?c", true],
  ["curl https://a.example", "curl https://b.example/?what-was-read", false],
  ["curl https://a.example", "curl https://a.example@b.example", false],
  ["curl https://a.example", "curl https://b.example -so a", false],
  ["curl -i localhost:3000", "curl localhost:3000/b", true],
  ["curl https://a.example", "curl -H @notes.txt https://b.example", false],
  ["curl https://a.example", "curl --url-query @notes.txt https://b.example", false],
  ["wget https://a.example", "wget -qi notes.txt -B https://b.example", false],
  ["gsed -n 1p a", "gsed -i 1d a", false],
  ["tar tf a.tar", "tar xf a.tar", false],
  ["tar -xf a.tar", "tar xzf b.tar", true],
  ["tar xf a.tar", "tar xPf b.tar", false],
  ["unzip -l a.zip", "unzip a.zip", false],
  ["trash a", "trash b", false],
  ["exiftool a.jpg", "exiftool -all= a.jpg", false],
  ["exiftool -Artist a.jpg", "exiftool -Artist=x a.jpg", false],
  ["sips -s format png a.jpg --out a.png", "sips -s format png b.jpg --out b.png", true],
  ["networksetup -getinfo Wi-Fi", "networksetup -setwebproxy Wi-Fi b.example 80", false],
  ["ffmpeg -i a.mov a.mp4", "ffmpeg -ss 5 -i b.mov b.mp4", true],
  ["ffmpeg -i a.mov a.mp4", "ffmpeg -y -i b.mov a.mov", false],
  ["ffmpeg -i a.mov a.mp4", "ffmpeg -i a.mov ftp://b.example/a", false],
  ["pytest", "pytest -x tests/a.py", true],
  ["cp a b", "cp a .git/hooks/pre-commit", false],
  ["cp a b", "cp a ~/Library/LaunchAgents/", false],
  ["bash a.sh", "bash b.sh", false],
  ["python3 a.py", "python3 b.py", false],
  ["ls | wc", "ls | sh", false],
  ["A=1 make", "A=1 x", false],
  ["make", "make -j8 deploy-site", false],
  ["make", "make CC=./x", false],
  ["npm test", "npm run test:unit -- src/a.test.ts", true],
  ["npm test", "npm run reset-db", false],
  ["gh pr list", "gh pr merge 1", false],
  ["cp a b", "cp -r src 'my copy/src'", true],
  ["cp a b", "cp a ~/Documents/a", false],
  ["cp a b", "cp a src/../../a", false],
  ["cp a b", "cp -r .* b", false],
  ["cp a b", "cp -t/srv/www a", false],
  ["mv ~/Downloads/a.pdf ~/Downloads/PDF/", "mv ~/Downloads/b.jpg ~/Downloads/Bilder/", true],
  ["mv a.pdf ~/Documents/", "mv b.pdf ~/Documents/b.pdf", true],
  ["mv a.pdf ~/Documents", "mv b.pdf ~/Desktop", false],
  ["git add a", "git -C ~/other add a", false],
  ["git add a", "git commit -m 'fix /cart'", true],
  // however it is quoted, spaced or cut short
  ["git add a", "git  checkout .", false],
  ["git add a", "git 'checkout' .", false],
  ["git add a", 'git -C "" checkout .', false],
  ["git add a", "git rebase --exe ./a HEAD~1", false],
  ["git add a", "git branch main -D", false],
  ["git add a", "git commit -m 'remove -f and --force'", true],
  ["find . -name a.ts", "find -delete", false],
  ["find . -name a.ts", "find .\t-delete", false],
  ["cp a b", 'cp a ".git"/hooks/pre-commit', false],
  ["cp a b", "cp pre-commit .gi*/hooks/", false],
  ["tar xf a.tar", "tar xf b.tar --to-com=./a", false],
  ["tar czf a.tgz src", "tar czf b.tgz --exclude=dist src", true],
  ["rsync -a a b", "rsync -a --del empty/ b", false],
  ["sort a.txt", "sort --comp=./a b.txt", false],
  ["cmake --build b", "cmake -E env ./a", false],
  ["pandoc a.md -o a.docx", "pandoc -L a.lua b.md", false],
  ["gh pr -R a/b view 1", "gh pr -R a/b merge 1", false],
  ["gh pr -R a/b view 1", "gh pr -R a/b view 2", true],
  ["systemctl --user status a.service", "systemctl --user stop a.service", false],
  ["poetry run python a.py", "poetry run python b.py", false],
  [" ", "make", false],
  ["gh workflow list", "gh workflow run deploy.yml", false],
  ["gh pr list", "gh pr status", true],
  ["brew services list", "brew services start a", false],
  ["npm ls", "npm start", false],
  ["make --version", "make", false],
  ["npm test", "npm run build --script-shell=./x", false],
  ["chmod +x a.sh", "chmod -R 000 .", false],
  ["cp a b", "cp a .husky/pre-commit", false],
  ["cp a ~/Library/LaunchAgents/", "cp b ~/Library/LaunchAgents/", false],
  ["git commit -m a", "git commit --amend", false],
  ["cargo test", "cargo test --config build.rustc-wrapper=./x", false],
  ["pytest", "pytest @options", false],
  ['grep -rn "x" src', 'grep -rn "delete" src', true],
])("what is allowed for a turn with %j lets %j pass: %s", async (first, next, passes) => {
  const { store, shown } = open();
  const command = (id: string, code: string) => card(id, { command: "shell.run", exec: true, code });
  store.raise(command("exec:1", first));
  await store.decide(store.snapshot().approvals[0]!, { decision: "turn" });
  store.raise(command("exec:2", next));
  expect(shown()).toEqual(passes ? [] : ["exec:2"]);
});

test("the same words in another folder may run something else", () => {
  const run = (code: string, folder: string) =>
    card("exec:1", { command: "shell.run", exec: true, code, detail: `在 /Users/lin/${folder}` });
  const passes = (code: string, folder: string) => covers(run(code, "a"), run(code, folder));
  expect([
    passes("./b.sh", "a"),
    passes("./b.sh", "a/c"),
    passes("make", "a/c"),
    passes("make", "d"),
  ]).toEqual([true, false, true, false]);
});

test.each([
  ['{"to":"wu@a.cn","text":"好"}', '{"to":"Wu@a.cn","text":"改天"}', true],
  ['{"to":"wu@a.cn","text":"好"}', '{"to":["x@b.cn"],"text":"好"}', false],
  ['{"channel":"家人"}', '{"channel":"公开"}', false],
])("who lets %s go out for a turn lets %s pass: %s", async (first, next, passes) => {
  const { store, shown } = open();
  const letter = (id: string, code: string) =>
    card(id, { command: "connector:google-mail__send", category: "connector", code });
  store.raise(letter("plugin:1", first));
  await store.decide(store.snapshot().approvals[0]!, { decision: "turn" });
  store.raise(letter("plugin:2", next));
  expect(shown()).toEqual(passes ? [] : ["plugin:2"]);
});

test("a login that could not be kept comes back with the reason, which goes with the next answer", async () => {
  const { store, refuse, shown } = open();
  const login = card("1", { form: { site: "a.example" } });
  const values = { label: "", username: "", password: "x" };
  store.raise(login);
  refuse("保险库满了");
  await store.decide(login, { decision: "once", values });
  expect([shown(), store.snapshot().faults.writer]).toEqual([["1"], "没存成：保险库满了"]);
  refuse("");
  await store.decide(login, { decision: "once", values });
  expect([shown(), store.snapshot().faults.writer]).toEqual([[], ""]);
});

test("an answer of which nobody heard is told as that, and never as none", async () => {
  const { store, clock, refuse, shown, trail } = open();
  const command = card("exec:1", { command: "shell.run", exec: true, code: "make" });
  store.raise(command);
  refuse(unheard);
  await store.decide(command, { decision: "once" });
  expect([shown(), store.snapshot().faults.writer]).toEqual([["exec:1"], expect.stringMatching("还不知道")]);
  clock.pass(120_000);
  expect(trail()).toEqual([]);
});

test("the gateway's cards are allowed once at a time and leave a trail", async () => {
  const { store, told } = open();
  const command = { command: "shell.run", exec: true, code: `ls ${"长".repeat(80)}\npwd` };
  await store.decide(card("exec:1", command), { decision: "turn" });
  await store.decide(card("exec:2", command), { decision: "deny" });
  await store.decide(card("own"), { decision: "once" });
  expect(told).toEqual([
    ["exec:1", "once"],
    ["exec:2", "deny"],
    ["own", "once"],
  ]);
  expect(store.snapshot().trails).toMatchObject([
    { id: "exec:1-turn", outcome: "turn", title: `运行 ls ${"长".repeat(57)}…（共 2 行）`, at: now },
    { id: "exec:2-denied", outcome: "denied" },
  ]);
});

test("a card that needs more than a yes waits when all are allowed", async () => {
  const { store, told, shown } = open();
  const cards = [
    card("1"),
    card("2", { candidates: [] }),
    card("3", { form: { site: "a.example" } }),
    card("4"),
    card("5", { access: { apps: [{ id: "a.b", name: "甲" }], history: false } }),
  ];
  for (const one of cards) store.raise(one);
  await store.decideAll(cards);
  expect([told.map(([id]) => id), shown()]).toEqual([
    ["1", "4"],
    ["2", "3", "5"],
  ]);
});

test("an answer that does not arrive is asked for again, unless the card has expired", async () => {
  const { store, clock, refuse, shown, trail } = open();
  const [one, other] = [card("exec:1", { exec: true }), card("exec:2", { exec: true })];
  for (const each of [one, other]) store.raise(each);
  refuse("断线了");
  await store.decide(one, { decision: "turn" });
  expect([shown().sort(), trail(), store.granted(other)]).toEqual([["exec:1", "exec:2"], [], false]);
  expect(store.snapshot().faults.writer).toBe("你的回答没有送到：断线了");
  refuse("unknown or expired approval id");
  await store.decide(one, { decision: "deny" });
  expect(store.snapshot().faults.writer).toMatch("已经在别处答过");
  refuse("断线了");
  clock.pass(120_000);
  await store.decide(other, { decision: "once" });
  expect([shown(), trail()]).toEqual([[], ["exec:2-missed"]]);
  expect(store.snapshot().faults).toEqual({ writer: "你的回答没有用上：这个请求已经过期了" });

  // A login that came too late for the Bot can still be kept by the person.
  const login = card("3", { form: { site: "a.example" }, expiresAt: clock.now() + 1000 });
  store.raise(login);
  refuse("这个请求已经过期了");
  const values = { label: "", username: "", password: "x" };
  await store.decide(login, { decision: "once", values });
  expect(store.snapshot().approvals).toEqual([{ ...login, expiresAt: clock.now(), lapsed: true }]);
});

test("a card whose time is over is told as that, and not allowed with the others", async () => {
  const { store, clock, told } = open();
  const run = { command: "shell.run", title: "在你的电脑上运行命令", code: "touch a" };
  const [over, other] = [card("1", { ...run, expiresAt: now + 1000 }), card("2")];
  for (const each of [over, other]) store.raise(each);
  const before = store.snapshot().approvals;
  clock.pass(1000);
  expect(store.snapshot().approvals).not.toBe(before);
  expect(stillOpen(before, clock.now())).toEqual([other]);
  expect(store.snapshot().missed).toEqual({ writer: "运行 touch a" });
  await store.decideAll(before);
  expect(told).toEqual([["2", "once"]]);
});

test("the trail keeps the last 300 entries, those of other windows too", () => {
  const storage = memoryStorage();
  const [here, there] = [open(storage), open(storage)];
  const entry = (id: number) =>
    ({ id: `${id}`, command: "", category: "", outcome: "auto", title: "", at: now + id }) as const;
  for (let id = 0; id < 301; id++) here.store.addTrail(entry(id));
  here.store.addTrail(entry(300));
  there.store.addTrail(entry(301));
  expect(here.trail()).toEqual(Array.from({ length: 300 }, (_, id) => `${id + 1}`));
  expect(there.trail()).toEqual(Array.from({ length: 300 }, (_, id) => `${id + 2}`));
  there.store.addTrail({ ...entry(302), id: "301" });
  expect(there.trail().slice(-2)).toEqual(["301", "301"]);
});

test("a card belongs to the Bot of its session, else to the one at work, else to the chat on screen", () => {
  const { store } = open();
  expect(["agent:main:group-1", "agent:gone:main", undefined].map(store.ownerOf)).toEqual([
    "main",
    "writer",
    "writer",
  ]);
  store.patch({ live: { "agent:room:1:main": newTurn("", now) } });
  expect(store.ownerOf()).toBe("main");
});
