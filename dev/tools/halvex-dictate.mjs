#!/usr/bin/env node
// halvex-dictate <language> [--file <recording>]: hears one sentence. Its part may say
//   error     {code, message}, such as MIC_DENIED
//   words     nothing is said after so many of them
//   wordless  it ends without its last words
//   deaf      it doesn't hear that it should stop
import { createInterface } from "node:readline";
import { part } from "./play.mjs";

const say = (event) => process.stdout.write(`${JSON.stringify(event)}\n`);
const words = ["帮我", "查一下", "明天", "东京的", "天气"].slice(0, part.words);
let heard = 0;

if (part.error) {
  say({ type: "error", ...part.error });
  process.exit(1);
}

say({ type: "ready" });
setInterval(() => say({ type: "level", value: Math.random() * 0.8 }), 80);
setInterval(() => {
  if (heard === words.length) return;
  heard++;
  say({ type: "partial", text: words.slice(0, heard).join("") });
}, 400);

const told = createInterface({ input: process.stdin });
told.on("line", (line) => {
  if (line !== "stop" || part.deaf) return;
  if (!part.wordless) say({ type: "final", text: words.slice(0, heard).join("") });
  process.exit();
});
told.on("close", () => part.deaf || process.exit());
