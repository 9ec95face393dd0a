// Which part of the code may look at which, and what screens leave to one piece: a line that goes around it fails here.
import { readdirSync, readFileSync } from "node:fs";
import { dirname, join, posix } from "node:path";
import { give, root, say } from "./run.mjs";

const model = ["src/shared", "src/renderer/app/model"];
const page = [...model, "src/renderer/app/surroundings"];
const chats = [...page, "src/renderer/app", "src/renderer/app/chats"];
const parts = [...page, "src/renderer/app", "src/renderer/ui/kit"];
const drawn = [...parts, "src/renderer/ui/message", "src/renderer/ui/cards", "src/renderer/ui/editor"];

const shell = /^(node:|ws$|undici$|electron)/;
const web = /^(react|@base-ui|@dnd-kit)/;
const toolkit = /^electron/;

/** A file belongs to the longest folder that holds it; it may look at its own room and at those named. */
const rooms = [
  { at: "src/shared", sees: [], never: [shell, web] },
  { at: "src/gateway", sees: ["src/shared"], never: [shell, web] },
  { at: "phone/host", sees: ["src/shared", "src/gateway"], never: [shell, web] },
  {
    at: "phone",
    sees: [
      ...drawn,
      "src/renderer/app/chats",
      "src/renderer/ui/entry",
      "src/renderer/demo",
      "src/renderer/demo/world",
      "phone/host",
      "phone/store",
    ],
    never: [shell],
    screen: true,
  },
  { at: "phone/store", sees: [...chats, "phone"], never: [shell] },
  { at: "src/preload", sees: ["src/shared"], never: [web] },
  {
    at: "src/main",
    sees: ["src/shared", "src/gateway", "src/main/desktop/electron", "src/main/checks"],
    never: [web, toolkit],
  },
  { at: "src/main/checks", sees: [...model, "src/main"], never: [web, toolkit] },
  { at: "src/main/desktop/electron", sees: ["src/shared", "src/main"], never: [web] },
  { at: "src/renderer", sees: ["src/shared", "src/renderer/*"], never: [shell] },
  { at: "src/renderer/app/model", sees: ["src/shared"], never: [shell, web] },
  { at: "src/renderer/app/surroundings", sees: model, never: [shell] },
  { at: "src/renderer/app/chats", sees: [...page, "src/renderer/app"], never: [shell] },
  { at: "src/renderer/app/store", sees: chats, never: [shell] },
  { at: "src/renderer/app", sees: page, never: [shell] },
  { at: "src/renderer/demo", sees: [...page, "src/renderer/demo/world"], never: [shell] },
  { at: "src/renderer/demo/world", sees: model, never: [shell, web] },
  { at: "src/renderer/ui/kit", sees: [...page, "src/renderer/app"], never: [shell] },
  { at: "src/renderer/ui/message", sees: parts, never: [shell] },
  { at: "src/renderer/ui/cards", sees: drawn, never: [shell] },
  { at: "src/renderer/ui/editor", sees: [...parts, "src/renderer/ui/message"], never: [shell] },
  { at: "src/renderer/ui/entry", sees: [...drawn, "src/renderer/app/store"], never: [shell] },
  ...screens(),
];

/** Every other folder of `ui` is a screen: it sees the store from the front, and of another screen what it shows. */
function screens() {
  const shared = ["kit", "message", "cards", "editor", "entry"];
  return readdirSync(join(root, "src/renderer/ui"))
    .filter((name) => !shared.includes(name))
    .map((name) => ({
      at: `src/renderer/ui/${name}`,
      sees: [...drawn, "src/renderer/app/store", "src/renderer/ui/entry"],
      never: [shell],
      screen: true,
    }));
}

const front = /^src\/renderer\/app\/store\/(store|use-chat|ops|state)\.ts$/;
const shown = /^src\/renderer\/ui\/\w+\/([A-Z]|use[A-Z])\w*\.tsx?$/;

const within = (folder, file) => file.startsWith(`${folder}/`);

const roomOf = (file) =>
  rooms.filter(({ at }) => within(at, file)).sort((one, other) => other.at.length - one.at.length)[0];

function allowed(room, target) {
  if (target === "package.json") return true;
  const there = roomOf(target);
  if (!there || there === room) return there !== undefined;
  if (room.screen && there.screen) return shown.test(target);
  if (
    !room.sees.some(
      (folder) => folder === there.at || (folder.endsWith("/*") && within(folder.slice(0, -2), target)),
    )
  )
    return false;
  return there.at !== "src/renderer/app/store" || room.at === "src/renderer" || front.test(target);
}

/** What is done in one way alone, on screens if nothing else is said. */
const onScreen = /^(?:src\/renderer|phone)\/ui\//;
const ways = [
  {
    by: /import [^;]*\bmessageOf\b[^;]*"[./]*(?:src\/)?shared\/scrub\.ts"/,
    // These two are no components, and tell whoever shows them.
    but: ["kit/acting", "dictation/dictating", "watch/session"].map((file) => `src/renderer/ui/${file}.ts`),
    says: "words a failure by itself: useActing of ui/kit/acting.ts does",
  },
  {
    by: /import [^;]*\bgatewayBack\b/,
    // The bytes of files have caches of their own.
    but: ["kit/acting", "message/media", "message/inbound", "preview/useFile", "viewer/useAddresses"].map(
      (file) => `src/renderer/ui/${file}.ts`,
    ),
    says: "listens for the link by itself: useRemote of app/surroundings/remote.ts reads again",
  },
  {
    by: /import [^;]*"[./]*app\/surroundings\/kept\.ts"/,
    // Which mails were sent is a mark, not words.
    but: [
      "src/renderer/ui/app/start.tsx",
      "src/renderer/ui/cards/Draft.tsx",
      "src/renderer/ui/chat/rows.ts",
      "src/renderer/ui/kit/words.ts",
      "phone/ui/chat/rows.ts",
    ],
    says: "keeps words by itself: useWords of ui/kit/words.ts does",
  },
  {
    within: /^(?:src\/(?:gateway|renderer\/app\/(?:store|chats))|phone\/(?:store|host))\//,
    by: /(?<!\bnow = )\bDate\.now\(\)|\bMath\.random\(\)|\bnew Date\(\)/,
    says: "takes time or randomness by itself: they are handed in",
  },
  {
    within: /^src\/renderer\/ui\/(?:chat|message|threads)\/.*\.css$/,
    by: /[^{};]\s[+~]\s[^{};]*\{/,
    says: "styles what follows something else: each new line of a chat would cost a new style of all",
  },
];

function* byHand(file, text) {
  for (const { within = onScreen, by, but = [], says } of ways)
    if (within.test(file) && !but.includes(file) && by.test(text)) yield `${file} ${says}`;
}

const imports = /(?:\bfrom|\bimport|\bimport\()\s*"([^"]+)"/g;
const skipped = /\.test\.tsx?$|\/specimen|\/testing\.ts$/;

function* files(...folders) {
  for (const folder of folders)
    for (const entry of readdirSync(join(root, folder), { withFileTypes: true })) {
      const path = `${folder}/${entry.name}`;
      if (entry.isDirectory()) yield* files(path);
      else if (/\.(tsx?|mjs|css)$/.test(path)) yield path;
    }
}

const texts = new Map(
  [...files("src", "phone", "dev", "test", "bench", "scripts")].map((file) => [
    file,
    readFileSync(join(root, file), "utf8"),
  ]),
);

const targetOf = (file, name) => (name.startsWith(".") ? posix.join(dirname(file), name) : name);

const named = /^export (?:async |abstract )?(?:const|let|function\*?|class|interface|type) (\w+)/gm;

/** What is exported for nobody: the compiler can't tell when its own file needs it no more. */
function* unread() {
  /** By file, the words of those that name it. */
  const readers = new Map();
  for (const [file, text] of texts) {
    const words = new Set(text.match(/\w+/g));
    for (const [, name] of text.matchAll(/"([^"\n]+\.tsx?)"/g)) {
      const target = targetOf(file, name);
      readers.set(target, [...(readers.get(target) ?? []), words]);
    }
  }
  for (const [file, text] of texts) {
    if (!/^(?:src|phone|dev)\/.*\.tsx?$/.test(file)) continue;
    const all = readers.get(file) ?? [];
    for (const [, name] of text.matchAll(named))
      if (!all.some((words) => words.has(name))) yield `${file} exports ${name}, which no other file reads`;
  }
}

function* strays() {
  for (const [file, text] of texts) {
    const room = roomOf(file);
    if (!room || skipped.test(file)) continue;
    yield* byHand(file, text);
    for (const [, name] of text.matchAll(imports)) {
      const target = targetOf(file, name);
      if (name.startsWith(".") ? !allowed(room, target) : room.never.some((kind) => kind.test(name)))
        yield `${file} may not look at ${target}`;
    }
  }
}

const found = [...strays(), ...unread()];
for (const line of found) say(line);
if (found.length > 0) give("See the tables in ARCHITECTURE.md.");
