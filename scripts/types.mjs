// Type-checks every room with its own globals, side by side.
import { spawn } from "node:child_process";
import { existsSync, readdirSync } from "node:fs";
import { dirname, join, relative } from "node:path";
import { fileURLToPath } from "node:url";

const root = join(dirname(fileURLToPath(import.meta.url)), "..");

const rooms = ["src", "dev", "test", "phone"].flatMap((top) =>
  existsSync(join(root, top))
    ? readdirSync(join(root, top), { recursive: true })
        .filter((file) => file.endsWith("tsconfig.json"))
        .map((file) => join(root, top, dirname(file)))
    : [],
);

const check = (room) =>
  new Promise((done) => {
    const tsc = spawn(process.execPath, [join(root, "node_modules/typescript/bin/tsc"), "-p", room], {
      cwd: root,
    });
    let out = "";
    tsc.stdout.on("data", (data) => {
      out += data;
    });
    tsc.stderr.on("data", (data) => {
      out += data;
    });
    tsc.on("close", (code) => done({ room: relative(root, room), code, out }));
  });

const results = await Promise.all(rooms.map(check));
for (const { room, code, out } of results) if (code !== 0) console.log(`${room}\n${out}`);
process.exit(results.some((result) => result.code !== 0) ? 1 : 0);
