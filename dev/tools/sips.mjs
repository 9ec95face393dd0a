#!/usr/bin/env node
// sips -s format jpeg <picture> --out <copy>, for pictures that are JPEGs whatever they are called
import { copyFileSync, existsSync } from "node:fs";
import { args, fail, midway } from "./play.mjs";

await midway();
const [, , , picture, , copy] = args;
if (!existsSync(picture)) fail(`Error: Cannot extract image from file: ${picture}`, 13);
copyFileSync(picture, copy);
