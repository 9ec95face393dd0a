#!/usr/bin/env node
// textutil -convert html -noload -nostore -stdout <file>, for files of plain text
import { existsSync, readFileSync } from "node:fs";
import { args, fail, midway } from "./play.mjs";

await midway();
const path = args.at(-1);
if (!existsSync(path)) fail(`Error reading ${path}.  The file doesn’t exist.`);
/**
 * The final line break is trimmed, or it would add an empty paragraph. Blank lines within stay:
 * "a\n\nb\n" gives three paragraphs, the middle one empty.
 */
const paragraphs = readFileSync(path, "utf8").trimEnd().split("\n");
process.stdout.write(`<!DOCTYPE html PUBLIC "-//W3C//DTD HTML 4.01//EN" "http://www.w3.org/TR/html4/strict.dtd">
<html>
<head>
<meta http-equiv="Content-Type" content="text/html; charset=UTF-8">
</head>
<body>
${paragraphs.map((text) => `<p class="p1">${text}</p>\n`).join("")}</body>
</html>
`);
