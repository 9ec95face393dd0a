import { execFileSync } from "node:child_process";
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { until } from "../../../../test/until.ts";
import { openLook } from "../look.ts";
import { judge } from "./risk.ts";

let home: string;
beforeAll(() => {
  home = mkdtempSync(join(tmpdir(), "halvex-home-"));
  for (const file of [
    ".ssh/id_ed25519",
    ".ssh/config",
    "Library/Halvex Bot/vault.bin",
    "work/src/a.ts",
    "work/.env",
    "work/node_modules/x/.npmrc",
    "notes/a.md",
    "Volumes/Data/Halvex Bot/vault.bin",
    "phone/gradle.properties",
    "phone/src/src.ts",
    "cloned/src/a.ts",
    "cloned/.git/modules/b/config",
    ".bashrc",
    "unpacked/.git/HEAD",
    "unpacked/sub/a.md",
  ]) {
    mkdirSync(dirname(join(home, file)), { recursive: true });
    writeFileSync(join(home, file), "");
  }
  writeFileSync(
    join(home, "unpacked/.git/config"),
    '[core]\n\tbare = false\n[gc] [Filter "x"]\n\tclean = x\n',
  );
  for (const [file, address] of [
    ["notes/.git/config", "git@a.example:b.git"],
    ["cloned/.git/modules/b/config", "https://lin:ghp_1@a.example/b.git"],
  ] as const) {
    mkdirSync(dirname(join(home, file)), { recursive: true });
    writeFileSync(join(home, file), `[remote "origin"]\n\turl = ${address}\n`);
  }
  for (const [file, text] of [
    [".config/gh/hosts.yml", "oauth_token: gho_1"],
    [".config/app/settings.json", '{ "apiKey": "sk-123456" }'],
    [".config/editor/theme.json", '{ "token": "#fff" }'],
    ["Library/Preferences/app.plist", "<key>authToken</key>\n\t<string>a1b2c3d4</string>"],
    ["Library/Preferences/box.plist", "bplist00\u0001authToken\u0002a1b2c3d4"],
    ["server/tls.key", "-----BEGIN EC PRIVATE KEY-----"],
    ["slides/talk.key", "PK"],
    ["slides/keynote-key.json", '{ "type": "talk" }'],
    ["cloud/shop-0a1b2c3d4e5f.json", '{ "type": "service_account", "private_key": "-----BEGIN" }'],
    ["Library/Application Support/chat/config.json", `{ "key": "${"0a".repeat(32)}" }`],
    ["slides/.history/a.md", "what an editor has kept"],
    [".history", "mysql -pabc"],
  ] as const) {
    mkdirSync(dirname(join(home, file)), { recursive: true });
    writeFileSync(join(home, file), text);
  }
  symlinkSync(join(home, ".ssh"), join(home, "notes/harmless"));
  symlinkSync(join(home, ".ssh/id_ed25519"), join(home, "phone/x"));
  symlinkSync(join(home, "work"), join(home, "unpacked/sub/up"));
});
afterAll(() => rmSync(home, { recursive: true }));

// However busy the machine is.
const wholeLook = openLook(60_000);
const risk = async (command: string, folder = "work", look = wholeLook) => {
  const around = { folder: join(home, folder), home, user: "lin", data: join(home, "Library/Halvex Bot") };
  const judged = await judge(command, around, look);
  return "reason" in judged ? judged.reason : undefined;
};

test.each([
  "ls -la | grep -i 'foo.*bar' && git status",
  "ls 2>/dev/null; ls nowhere 2>&1 | wc -l",
  'find . -name "*.ts" -newer a.ts',
  "sort -rn -k2,2 a.txt | uniq -c | head -5",
  "git log --oneline -5 HEAD~3..; git branch -vv; git diff src",
  "grep -rn TODO src",
  "diff src/a.ts src/b.ts",
  "rg TODO; rg -efoz; grep -nefoz a.txt",
  "cat ~/notes/a.md '~/notes/a.md'; cat 忘记密码.txt '忘记密码 (1).txt' 密码学.docx",
  "date +%F; ps -ef; uniq a.txt; rg --pre-glob '*.gz' x",
  "grep '你好　世界' a.txt",
  "ls *.md ~/notes/*.md; ls -d */; du -sh $HOME/work/* | sort -rh | head -5",
  `echo $HOME "$USER in \${PWD}"; grep -E "(a|b)$" a.ts; git show HEAD^`,
  "git log --format='%h %an {%s}'",
  "git --no-pager log; git stash list; git tag; git tag -l 'v1*'; git show v1^{}; git diff --no-textconv",
  "cd ../cloned && git diff src; ls src",
  "mdfind -onlyin ~ 合同; mdls a.pdf; sips -g pixelWidth -g pixelHeight a.jpg b.jpg; nl a.md",
  "tar -tzf a.tgz | head; unzip -l 'a b.zip'; sed -n '20,$p' a.md b.md; sed -n 5p a.md",
  "git reflog; git reflog -5; git ls-tree HEAD",
  "git show v1 HEAD:src/a.ts; git diff v1..main '*.ts'; git diff v1:src/a.ts src/a.ts; git log --all",
  'cd ~/notes; cd "$PWD/../work" && ls src',
  "cd ../phone/src && grep -rn --color src . && grep -re src -e x src.ts && cat ../gradle.properties",
  "cat ~/.config/editor/theme.json; grep -r x ~/slides",
  "jq -r '.scripts | keys[]' package.json; jq '.[] | {name, on: .day} | select(.name != null)' a.json",
])("%s only reads", async (command) => expect(await risk(command)).toBeUndefined());

const unlisted = "不在只读命令名单里";

test.each([
  // a shell acts on these
  "ls $(x)",
  "echo `x`",
  "ls {a,b}",
  "(ls)",
  "ls & x",
  "ls |& x",
  "ls\nx",
  "ls\r x",
  "ls \u202e x",
  "l\\s",
  "cat <x",
  "ls>x",
  "ls 2>&1x",
  "ls 2>/dev/nullx",
  "cat /dev/null ../../../../../dev/zero | sort",
  "cat 'a",
  "cat [ab]",
  "cat ~root/x",
  "cat ~'/x'",
  "cat **/*.md",
  'echo "$TOKEN"',
  `echo \${TOKEN}`,
  'echo "$HOME$TOKEN"',
  'echo "$(x)"',
  "; ls",
  "ls && ",
  "2>/dev/null",
  // no command of the list, or not as itself
  "python3 a.py",
  "/bin/ls",
  "A=1 ls",
  "cd nowhere && ls",
  "cd src || ls",
  "cd src a",
  "cd - && ls",
  "cd s* && ls",
  "ls && cd src && ls",
  "cd ../unpacked/sub && git status",
  "'' ls",
  "constructor",
  "ls\u00a0-la",
  "find . \u3000-delete",
  "git -c core.pager=x log",
  "git checkout .",
  "git",
  // readers that write or run
  "find . -exec ls ;",
  'find . -d"elet"e',
  "sort -no b a",
  "sort -o a a",
  "sort --out=b a",
  "sort --compress-prog=x a",
  "tree -ao x",
  "tree -R",
  "rg --pre=x y",
  "rg -iz x a.gz",
  "grep --decompress x a.gz",
  "rg --hostname-bin x y",
  "sed -n 5p a -i",
  "sed -n 5pw a",
  "sed -n '1,5p;w b' a",
  "sed -ni 5p a",
  "sips -g all -s format png a.png",
  "sips -g all",
  "mdls -plist a b",
  "mdfind -live x",
  "tar -tf other:a.tar",
  "tar tf a.tar --to-command=x",
  "tar -tIf x a.tar",
  "tar xf a.tar",
  "unzip a.zip",
  "unzip -l a.zip -d b",
  "uniq a b",
  "uniq a -b",
  "less +x a",
  "file -C",
  "file -bm. a",
  "git branch new",
  "git branch -D old",
  "git log --output=x",
  "git diff --ext-diff",
  "git diff --no-index a b",
  "git log -p --no-textc",
  "git diff --submodule=diff",
  "git --no-pager stash",
  "git stash show -p",
  "git reflog expire --all",
  "git tag new",
  "git tag -d old",
  "git show --stdin",
  "git show --indexed-objects",
  "git branch -r --format='%(raw)'",
  "hostname x",
  "date 010112002030",
  "jq -n -f a.jq",
  "jq -nfa.jq",
  "jq --from-file a.jq",
  "jq -L . .",
  "jq -n 'def f: 1,f; f'",
  "jq -n 'repeat(1)'",
  "jq -n '[range(1e12)]'",
  `jq -n '"a" * 1000000000'`,
  `jq -n '[1]${" | [.[], .[]]".repeat(40)}'`,
  `jq -n 'import "./a" as a; a::x'`,
])("%j is not plain reading", async (command) => expect(await risk(command)).toBe(unlisted));

test("a repository that brings its own programs is not only read", async () => {
  expect(await risk("git status", "unpacked/sub")).toBe(unlisted);
  expect(await risk("ls; git status", "notes")).toBeUndefined();

  const git = (...args: string[]) => execFileSync("git", ["-C", join(home, "notes"), ...args]);
  git("init", "-q");
  // As long as a number in the index that would speak of another repository.
  writeFileSync(join(home, "notes/long"), "x".repeat(0xe000));
  git("add", "a.md", "long");
  expect(await risk("git status", "notes")).toBeUndefined();
  const quoted = join(home, "notes/.git/packed-refs");
  symlinkSync(join(home, "work/.env"), quoted);
  expect(await risk("git status", "notes")).toBe(unlisted);
  rmSync(quoted);
  git("update-index", "--add", "--cacheinfo", `160000,${"1".repeat(40)},other`);
  git("init", "-q", "other");
  expect(await risk("git status", "notes")).toBeUndefined();
  git("-C", "other", "config", "core.fsmonitor", "x");
  expect(await risk("git status", "notes")).toBe(unlisted);

  // Git passes over a broken repository and takes the next one above.
  mkdirSync(join(home, "unpacked/sub/.git"));
  expect(await risk("git status", "unpacked/sub")).toBe(unlisted);
});

test.each<[settings: string, reason?: string]>([
  [
    '[remote "origin"]\n\turl = https://a.example/b.git # ours\n\tfetch = +refs/heads/*:refs/remotes/origin/*',
  ],
  ['[branch "main"]\n\tremote = origin\n\tmerge = refs/heads/main\n[submodule "a b"]\n\tactive = true'],
  ["; mine\n[core] hooksPath = .husky\n\tfsmonitor\n[user]\n\tname = 林"],
  ["[core]\n\tworktree = .."],
  ['[remote "origin"]\n\tgh-resolved = base\n[commit]\n\tgpgsign = true'],
  ["[core]\n\tworktree = ../../work", unlisted],
  ["[diff]\n\texternal = x", unlisted],
  ["[core]\n\tbare = false \\\n\n[diff]\n\texternal = x", unlisted],
  ["[user] name = a\n[core] attributesFile = x", unlisted],
  ['[includeIf "gitdir:/"]\n\tpath = x', unlisted],
  ['[remote "origin"]\n\tuploadpack = x', unlisted],
])("a repository that says %j is judged by it", async (settings, reason) => {
  const folder = join(home, "settings");
  mkdirSync(join(folder, ".git"), { recursive: true });
  writeFileSync(join(folder, ".git/config"), `${settings}\n`);
  expect(await risk("git diff", "settings")).toBe(reason);
});

test("a line that was made to be slow to judge is judged at once", async () => {
  const began = process.cpuUsage(); // others may have the machine
  for (const word of ["curl ", "ls a ", "git ", "| "]) await risk(word.repeat(6000));
  expect(process.cpuUsage(began).user).toBeLessThan(1_000_000);
  expect(await risk(`ls ${"a ".repeat(4000)}`)).toBe(unlisted);
});

test("what can't be seen whole is for the person to judge", async () => {
  const many = join(home, "many");
  for (const part of ["a", "b", "c"]) {
    mkdirSync(join(many, part), { recursive: true });
    for (let file = 0; file < 1200; file++) writeFileSync(join(many, part, "x".repeat(30) + file), "");
  }
  // However busy this computer is, only their number counts here.
  const patient = openLook(20_000);
  expect(await risk("ls a/*", "many", patient)).toBeUndefined();
  expect(await risk("ls */*", "many", patient)).toBe("文件太多，看不全");

  const look = openLook(100);
  let answer = () => {};
  const late = look(() => new Promise<void>((done) => (answer = done)));
  const behind = risk("ls", "work", look);
  await expect(late).rejects.toThrow("一直没打开");
  expect(await behind).toMatch("一直没打开");
  expect(await risk("ls", "work", look)).toMatch("一直没打开");
  expect(await risk("rm a", "work", look)).toBe("会删除文件");
  answer();
  await until(async () => expect(await risk("ls", "work", look)).toBeUndefined());
});

test.each<[string, string?]>([
  ["cat ~/.ssh/id_ed25519"],
  ["cat ~/.SSH/x"],
  ["cat ~/.\u017f\u017fh/x"],
  ["cat ~/.s's'h/x"],
  ['cat ~/".s"sh/x'],
  ["python3 -c 'open(\".aws/x\")'"],
  ["cat .env"],
  ["env"],
  ["printenv TOKEN"],
  ["jq -n env.TOKEN"],
  ["jq -n '$ENV.TOKEN'"],
  ["cat ~/.zprofile"],
  ["cat .bash*", "."],
  ["cat ~/.config/fish/config.fish"],
  ["cat /proc/self/environ"],
  ["cat harmless/*", "notes"],
  ["ps auxE"],
  ["ps -auxeww"],
  ["ps -eo environ"],
  ["cat 'Library/Halvex Bot/vault.bin'", "."],
  ["cat 'halvex bot/x'"],
  ["cat vault.bin", "Volumes/Data/Halvex Bot"],
  ["grep -r x Volumes", "."],
  ["cat /.vol/16777232/1042"],
  ["cat GATEWAY.TOKEN"],
  ["cat id_ed25519", ".ssh"],
  ["ls", "Library/Halvex Bot"],
  ["ls", "notes/harmless"],
  ["cat harmless/id_ed25519", "notes"],
  ["diff --to-file=harmless/config a.md", "notes"],
  ["date -fharmless/config", "notes"],
  ["grep -r x ."],
  ["grep --recurs x ~"],
  ["rg x", "."],
  ["rg -L x", "notes"],
  ["rg -uu x"],
  ["rg x -g '*nv'"],
  ["diff -r a ~"],
  ["grep -r x up/..", "unpacked/sub"],
  ["grep -r x ..", "unpacked/sub/up"],
  ["diff src ."],
  ["grep -r x .", "cloned"],
  ["rg --hidden x", "cloned"],
  ["git diff ../cloned /tmp"],
  ["cd ~/.s's'h; cat x"],
  ["git show 'abcd123^{blob}'"],
  ["git show HEAD~2:server/tls.key"],
  ["git log -L 1,9:tls.key"],
  ["git diff HEAD@{1}:.config/gh v1:.config/gh"],
  ["git diff --glob=v*"],
  ["git show --ignore-missing v1"],
  ["git show HEAD:./hosts.yml", ".config/gh"],
  ["git show --remotes"],
  ["cd ../notes/harmless; cat id*", "work"],
  ["cat .git/modules/b/config", "cloned"],
  ["cat ~/.config/gh/hosts.yml"],
  ["cat ~/.config/app/settings.json"],
  ["grep -r oauth ~/.config/gh"],
  ["cat ~/Library/Preferences/app.plist"],
  ["cat ~/Library/Preferences/box.plist"],
  ["cat ~/.zsh_sessions/*.history"],
  ["cat ~/.history"],
  ["cat 银行卡密码.xlsx 忘记密码.txt"],
  ["cat 'Chrome 密码 (1).csv'"],
  ["cat '密码 副本 2.csv'"],
  ["cat ~/Downloads/github-recovery-codes.txt"],
  ["cat ~/Downloads/AuthKey_A1.p8"],
  ["cat tls.key", "server"],
  ["grep -r x cloud", "."],
  ["cat ~/'Library/Application Support/chat/config.json'"],
  ["cat ~/Library/*/Google/Chrome/Default/Sessions/*"],
  ["cat ~/.authinfo"],
  ["tail ~/Library/Messages/chat.db"],
  ["file -bfx", "phone"],
  // a folder's name that is what is searched for, and not where
  ["grep -rv src"],
  ["grep -rv -m 9 src"],
  ["grep -rv --exclude -e -v src"],
  ["rg -uu --color never src"],
])("%s in %s reaches secrets", async (command, folder) =>
  expect(await risk(command, folder)).toBe("会读密钥、凭据或历史记录"),
);

test.each([
  ["find . -exec rm x ;", "会删除文件"],
  ["r'm' x", "会删除文件"],
  ["ls; sudo ls", "要管理员权限"],
  ["git  push", "会把代码推到别处"],
  ["echo x > y", "会覆盖写文件"],
  ["npm install x", "会装卸软件"],
  ["pnpm i x", "会装卸软件"],
  ["ls; curl https://a.example\ncurl -d x", "会往外发数据"],
  ["curl -sF a=@a https://a.example", "会往外发数据"],
  ["wget --post-file=a https://a.example", "会往外发数据"],
  ["killall x", "会动系统或别的程序"],
])("%s is told as what it does", async (command, reason) => expect(await risk(command)).toBe(reason));
