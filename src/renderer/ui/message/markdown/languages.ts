import type { StreamParser } from "@codemirror/streamparser";

/** Reads code of one language line by line. */
export type Language = StreamParser<unknown>;

const clike = () => import("@codemirror/legacy-modes/mode/clike");
const css = () => import("@codemirror/legacy-modes/mode/css");
const javascript = () => import("@codemirror/legacy-modes/mode/javascript");
const sql = () => import("@codemirror/legacy-modes/mode/sql");
const xml = () => import("@codemirror/legacy-modes/mode/xml");

/** What Bots call a language, and where it is read from. */
const table: Record<string, () => Promise<Language>> = {
  "javascript js jsx mjs cjs": async () => (await javascript()).javascript,
  "typescript ts tsx mts cts": async () => (await javascript()).typescript,
  "json json5 jsonc jsonl": async () => (await javascript()).json,
  "python py python3": async () => (await import("@codemirror/legacy-modes/mode/python")).python,
  java: async () => (await clike()).java,
  "c h": async () => (await clike()).c,
  "cpp c++ cc hpp cxx": async () => (await clike()).cpp,
  "csharp cs c#": async () => (await clike()).csharp,
  "kotlin kt kts": async () => (await clike()).kotlin,
  scala: async () => (await clike()).scala,
  dart: async () => (await clike()).dart,
  "objectivec objc objective-c": async () => (await clike()).objectiveC,
  "go golang": async () => (await import("@codemirror/legacy-modes/mode/go")).go,
  "rust rs": async () => (await import("@codemirror/legacy-modes/mode/rust")).rust,
  swift: async () => (await import("@codemirror/legacy-modes/mode/swift")).swift,
  "ruby rb": async () => (await import("@codemirror/legacy-modes/mode/ruby")).ruby,
  "bash sh shell zsh console": async () => (await import("@codemirror/legacy-modes/mode/shell")).shell,
  "powershell ps1 pwsh": async () => (await import("@codemirror/legacy-modes/mode/powershell")).powerShell,
  sql: async () => (await sql()).standardSQL,
  mysql: async () => (await sql()).mySQL,
  "postgresql postgres pgsql": async () => (await sql()).pgSQL,
  sqlite: async () => (await sql()).sqlite,
  css: async () => (await css()).css,
  "scss sass": async () => (await css()).sCSS,
  less: async () => (await css()).less,
  "html vue svelte": async () => (await xml()).html,
  "xml svg plist": async () => (await xml()).xml,
  "yaml yml": async () => (await import("@codemirror/legacy-modes/mode/yaml")).yaml,
  toml: async () => (await import("@codemirror/legacy-modes/mode/toml")).toml,
  "ini properties env conf": async () =>
    (await import("@codemirror/legacy-modes/mode/properties")).properties,
  "diff patch": async () => (await import("@codemirror/legacy-modes/mode/diff")).diff,
  "dockerfile docker": async () => (await import("@codemirror/legacy-modes/mode/dockerfile")).dockerFile,
  nginx: async () => (await import("@codemirror/legacy-modes/mode/nginx")).nginx,
  lua: async () => (await import("@codemirror/legacy-modes/mode/lua")).lua,
  "perl pl": async () => (await import("@codemirror/legacy-modes/mode/perl")).perl,
  r: async () => (await import("@codemirror/legacy-modes/mode/r")).r,
  "julia jl": async () => (await import("@codemirror/legacy-modes/mode/julia")).julia,
  "haskell hs": async () => (await import("@codemirror/legacy-modes/mode/haskell")).haskell,
  "matlab octave": async () => (await import("@codemirror/legacy-modes/mode/octave")).octave,
  "latex tex": async () => (await import("@codemirror/legacy-modes/mode/stex")).stex,
  "protobuf proto": async () => (await import("@codemirror/legacy-modes/mode/protobuf")).protobuf,
};

const loaders = new Map(
  Object.entries(table).flatMap(([names, load]) => names.split(" ").map((name) => [name, load] as const)),
);

const loaded = new Map<string, Language | undefined>();

/** The language of that name, if it is here already. */
export const languageOf = (name: string): Language | undefined => loaded.get(name.toLowerCase());

/** Brings the language of that name; nothing for one that is not known or can't be had. */
export async function loadLanguage(name: string): Promise<Language | undefined> {
  const key = name.toLowerCase();
  if (!loaded.has(key)) {
    const language = await loaders
      .get(key)?.()
      .catch(() => undefined);
    if (language) loaded.set(key, language);
  }
  return loaded.get(key);
}
