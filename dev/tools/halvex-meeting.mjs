#!/usr/bin/env node
// halvex-meeting [--file <recording> --as me|them|both]: hears a short meeting, again and again. Its part may say
//   error    a message, instead of hearing anything
//   lines    nobody speaks after so many of them
//   deaf     it doesn't hear that it should stop
import { createInterface } from "node:readline";
import { part } from "./play.mjs";

const say = (event) => process.stdout.write(`${JSON.stringify(event)}\n`);

const lines = [
  ["them", "产品页上写着续航三十小时，实验室测出来是二十六小时。"],
  ["me", "那先把网页改成二十六，门店的价签也一起换。"],
  ["them", "价签我来安排，周四前能到店。"],
];

if (part.error) {
  say({ type: "error", message: part.error });
  process.exit(1);
}

const begun = Date.now();
let beat = 0;

setTimeout(() => {
  say({ type: "ready", mic: true, system: true });
  setInterval(() => {
    beat++;
    say({ type: "level", me: beat % 7 < 2 ? 0.5 : 0.05, them: Math.abs(Math.sin(beat / 3)) * 0.7 });
    if (beat >= (part.lines ?? Number.POSITIVE_INFINITY) * 10) return;
    const [who, text] = lines[Math.floor(beat / 10) % lines.length];
    if (beat % 10 === 5) say({ type: "partial", who, text: text.slice(0, text.length / 2) });
    if (beat % 10 === 9) say({ type: "line", who, text, at: Date.now() - begun });
  }, 200);
}, 300);

const heard = createInterface({ input: process.stdin });
heard.on("line", (line) => {
  if (line === "stop" && !part.deaf) process.exit();
});
heard.on("close", () => part.deaf || process.exit());
