import type { StringStream } from "@codemirror/streamparser";
import type { Language } from "./languages.ts";

const clike = () => import("@codemirror/legacy-modes/mode/clike");
const css = () => import("@codemirror/legacy-modes/mode/css");
const javascript = () => import("@codemirror/legacy-modes/mode/javascript");
const sql = () => import("@codemirror/legacy-modes/mode/sql");
const xml = () => import("@codemirror/legacy-modes/mode/xml");

const named = (names: string) => Object.fromEntries(names.split(" ").map((name) => [name, true]));

/** A language with the looks of C, by its keywords and types. */
const likeC = async (keywords: string, types: string): Promise<Language> =>
  (await clike()).clike({
    name: "",
    keywords: named(keywords),
    types: named(types),
    atoms: named("true false null"),
    multiLineStrings: true,
    hooks: {
      $: (line: StringStream) => line.eatWhile(/\w/) && "variable-2",
      "#": (line: StringStream) => {
        if (line.peek() === "[") return false;
        line.skipToEnd();
        return "comment";
      },
    },
  });

const php = () =>
  likeC(
    "abstract and array as break case catch class clone const continue declare default do echo else elseif empty enum " +
      "extends final finally fn for foreach function global if implements include include_once instanceof insteadof " +
      "interface isset list match namespace new or php print private protected public readonly require require_once " +
      "return self static switch this throw trait try unset use var while xor yield",
    "bool float int iterable mixed never object string void",
  );

const solidity = () =>
  likeC(
    "abstract as assembly break calldata catch constant constructor continue contract delete do else emit enum error " +
      "event external fallback for function if immutable import indexed interface internal is library mapping memory " +
      "modifier new override payable pragma private public pure receive return returns solidity storage struct try " +
      "unchecked using view virtual while",
    "address bool bytes bytes4 bytes32 int int256 string uint uint8 uint128 uint256",
  );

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
  "php php8": php,
  "solidity sol": solidity,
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
  "groovy gradle": async () => (await import("@codemirror/legacy-modes/mode/groovy")).groovy,
  "clojure clj": async () => (await import("@codemirror/legacy-modes/mode/clojure")).clojure,
  "lisp commonlisp elisp": async () => (await import("@codemirror/legacy-modes/mode/commonlisp")).commonLisp,
  "scheme racket": async () => (await import("@codemirror/legacy-modes/mode/scheme")).scheme,
  "ocaml ml": async () => (await import("@codemirror/legacy-modes/mode/mllike")).oCaml,
  "fsharp fs f#": async () => (await import("@codemirror/legacy-modes/mode/mllike")).fSharp,
  "erlang erl": async () => (await import("@codemirror/legacy-modes/mode/erlang")).erlang,
  "fortran f90": async () => (await import("@codemirror/legacy-modes/mode/fortran")).fortran,
  "pascal delphi": async () => (await import("@codemirror/legacy-modes/mode/pascal")).pascal,
  "vb vba vbnet": async () => (await import("@codemirror/legacy-modes/mode/vb")).vb,
  "asm assembly nasm": async () => (await import("@codemirror/legacy-modes/mode/gas")).gas,
  "verilog systemverilog": async () => (await import("@codemirror/legacy-modes/mode/verilog")).verilog,
  vhdl: async () => (await import("@codemirror/legacy-modes/mode/vhdl")).vhdl,
  cmake: async () => (await import("@codemirror/legacy-modes/mode/cmake")).cmake,
};

/** What brings a language, by each of its names. */
export const loaders = new Map(
  Object.entries(table).flatMap(([names, load]) => names.split(" ").map((name) => [name, load] as const)),
);
