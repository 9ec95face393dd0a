#!/usr/bin/env node
// screencapture -i -x -t png <path>: the person frames one red dot.
import { writeFileSync } from "node:fs";
import { args, midway } from "./play.mjs";

await midway();
const dot =
  "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8DwHwAFBQIAX8jx0gAAAABJRU5ErkJggg==";
writeFileSync(args.at(-1), Buffer.from(dot, "base64"));
