import { createHash } from "node:crypto";
import { chmodSync, lstatSync, mkdirSync, unlinkSync } from "node:fs";
import { connect, createServer, type Server } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";

/** Where the running application hears of further starts: a place that only this person can reach. */
function door(data: string): string {
  const name = createHash("sha256").update(data).digest("hex").slice(0, 16);
  if (process.platform === "win32") return `\\\\.\\pipe\\halvex-${name}`;
  mkdirSync(data, { recursive: true });
  const near = join(data, "running");
  if (Buffer.byteLength(near) < 100) return near; // a socket's path has to be short
  const folder = join(tmpdir(), `halvex-${name}`);
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const { uid, mode } = lstatSync(folder);
  if (uid !== process.getuid?.() || mode & 0o077) throw new Error(`${folder} belongs to somebody else`);
  return join(folder, "running");
}

const listen = (path: string, again: (args: string[]) => void) =>
  new Promise<Server>((done, fail) => {
    const server = createServer({ allowHalfOpen: true }, (socket) => {
      let text = "";
      socket.setEncoding("utf8");
      socket.on("data", (data) => {
        text += data;
      });
      socket.on("error", () => {});
      socket.on("end", () => {
        socket.end("heard");
        try {
          const args: unknown = JSON.parse(text);
          if (Array.isArray(args)) again(args.map(String));
        } catch {
          // not one of our starts
        }
      });
    });
    server.once("error", fail);
    server.listen(path, () => {
      if (process.platform !== "win32") chmodSync(path, 0o600);
      done(server.unref());
    });
  });

const handOver = (path: string, args: string[]) =>
  new Promise<boolean>((done) => {
    const socket = connect(path);
    socket.once("connect", () => socket.end(JSON.stringify(args)));
    socket.once("data", () => done(true));
    socket.once("error", () => done(false));
    socket.once("close", () => done(false));
  });

/** Tells one socket from the next at the same place. */
function made(path: string): string {
  const { ino, ctimeNs } = lstatSync(path, { bigint: true, throwIfNoEntry: false }) ?? {};
  return `${ino} ${ctimeNs}`;
}

/** Removes what a killed start has left, unless another start has just taken its place: that moment must be short. */
function clear(path: string, left: string): void {
  try {
    if (made(path) === left) unlinkSync(path);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "ENOENT") throw error;
  }
}

/** False when the application runs already: it has then taken these arguments. */
export async function claim(data: string, args: string[], again: (args: string[]) => void): Promise<boolean> {
  const path = door(data);
  for (;;) {
    const found = made(path);
    try {
      await listen(path, again);
      return true;
    } catch (error) {
      if (await handOver(path, args)) return false;
      if ((error as NodeJS.ErrnoException).code !== "EADDRINUSE") throw error;
      clear(path, found);
    }
  }
}
