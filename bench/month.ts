import { once } from "node:events";
import { readdirSync, readFileSync } from "node:fs";
import { setTimeout as wait } from "node:timers/promises";
import { WebSocket } from "ws";
import { startServer } from "../dev/server/server.ts";
import type { Host } from "../src/shared/channels.ts";
import { type Shell, type Speak, startShell, stopShells } from "../test/shell.ts";

declare const halvex: Host;

/** Working hours of a month in which nobody quits the application. */
const hours = 170;

/** Runs a function in the page, which gets only what is handed to it. */
async function inPage<A, T>(speak: Speak, run: (about: A) => Promise<T>, about: A): Promise<T> {
  // As a line of a console: any other script stays in the page's memory for a while, with all that is handed to it.
  const { result, exceptionDetails } = await speak("Runtime.evaluate", {
    expression: `await (${run})(${JSON.stringify(about)})`,
    replMode: true,
    returnByValue: true,
  });
  if (exceptionDetails) throw new Error(JSON.stringify(exceptionDetails));
  return (result as { value: T }).value;
}

/** A picture of noise, which is as large as a photo; as base64 that more can follow. */
const takePhoto = async (): Promise<string> => {
  const paper = new OffscreenCanvas(800, 600);
  const ink = paper.getContext("2d")!;
  const noise = ink.createImageData(800, 600);
  for (let at = 0; at < noise.data.length; at += 65_536)
    crypto.getRandomValues(noise.data.subarray(at, at + 65_536));
  ink.putImageData(noise, 0, 0);
  const blob = await paper.convertToBlob({ type: "image/jpeg", quality: 0.5 });
  let text = "";
  for (const byte of new Uint8Array(await blob.arrayBuffer())) text += String.fromCharCode(byte);
  return btoa(text.padEnd(Math.ceil(text.length / 3) * 3, "\0"));
};

/** What an hour brings: messages in three chats, photos, a background task that ends; the person looks at all, and around. */
const live = async ([hour, photo]: readonly [hour: number, photo: string]): Promise<void> => {
  const call = halvex.call as (method: string, params: object) => Promise<unknown>;
  const rest = (ms: number) => new Promise((done) => setTimeout(done, ms));
  for (const bot of ["main", "analyst", "digest"])
    for (let line = 0; line < 20; line++)
      await call("chat.inject", {
        sessionKey: `agent:${bot}:main`,
        message: `第 ${hour} 小时的第 ${line} 条。${"差别主要在行李和改签。".repeat(line % 7)}`,
      });
  // What follows the end of a picture makes it another file, and changes nothing of what is seen.
  const attachments = [0, 1].map((one) => {
    const content = photo + btoa(String(2 * hour + one).padStart(12));
    const fileName = `${hour}-${one}.jpg`;
    return { type: "image", mimeType: "image/jpeg", fileName, content, sizeBytes: content.length };
  });
  const chat = { sessionKey: "agent:analyst:main", agentId: "analyst" };
  await call("chat.send", { ...chat, message: "看", idempotencyKey: `photos ${hour}`, attachments });
  const key = `agent:main:dashboard:${crypto.randomUUID()}`;
  const parentSessionKey = "agent:main:main";
  await call("sessions.create", { key, agentId: "main", parentSessionKey, label: `任务 ${hour}` });
  await call("chat.inject", { sessionKey: key, message: "做好了。" });
  for (const name of ["知夏", "阿衡", "小满"]) {
    const texts = document.evaluate(`//nav//*[text()="${name}"]`, document, null, 9);
    (texts.singleNodeValue as HTMLElement).click();
    while (!document.querySelector(`[role=textbox][aria-label="给 ${name} 发消息"]`)) await rest(20);
    await rest(150);
  }
  // The search and the settings, which a key opens and Escape closes.
  for (const key of ["k", ","]) {
    const press = (init: KeyboardEventInit) =>
      document.body.dispatchEvent(new KeyboardEvent("keydown", { ...init, bubbles: true, cancelable: true }));
    press({ key, metaKey: true, ctrlKey: true });
    while (!document.querySelector("[role=dialog]")) await rest(20);
    await rest(100);
    press({ key: "Escape" });
    while (document.querySelector("[role=dialog]")) await rest(20);
  }
};

/** An hour takes a second or two here, so what waits for minutes comes as much sooner. */
const hurry = async (): Promise<void> => {
  const start = window.setTimeout;
  window.setTimeout = ((run: () => void, ms = 0) => start(run, ms < 60_000 ? ms : ms / 2400)) as typeof start;
};

/** Has the shell give back what it no longer needs; by itself it does so when there is more of it. */
async function tidy(shell: Shell): Promise<void> {
  process.kill(shell.pid, "SIGUSR1"); // it then listens to a debugger
  let address: string | undefined;
  for (; !address; address = /ws:\/\/\S+/.exec(shell.output)?.[0]) await wait(50);
  const socket = new WebSocket(address);
  await once(socket, "open");
  for (let time = 1; time <= 3; time++) {
    socket.send(JSON.stringify({ id: time, method: "HeapProfiler.collectGarbage" }));
    await once(socket, "message");
  }
  socket.close();
}

/**
 * The processes of the application by what they are, in megabytes of their own. Those of the shell differ by nine from
 * one start to the next, whatever was done in it.
 */
async function sizes(speak: Speak, shell: Shell): Promise<Record<string, number>> {
  await wait(3000);
  await tidy(shell);
  for (let time = 0; time < 3; time++) await speak("HeapProfiler.collectGarbage");
  // Pictures that were decoded stay for as long as nobody else needs the room.
  await speak("Memory.simulatePressureNotification", { level: "critical" });
  await wait(2000);
  const parents = new Map<number, number>();
  for (const name of readdirSync("/proc").filter((name) => /^\d+$/.test(name))) {
    try {
      const stat = readFileSync(`/proc/${name}/stat`, "utf8");
      parents.set(Number(name), Number(stat.slice(stat.lastIndexOf(")") + 2).split(" ")[1]));
    } catch {
      // it has just ended
    }
  }
  const own = (pid: number): boolean => pid === shell.pid || (parents.has(pid) && own(parents.get(pid)!));
  const found: Record<string, number> = {};
  for (const pid of [...parents.keys()].filter(own)) {
    try {
      const command = readFileSync(`/proc/${pid}/cmdline`, "utf8");
      const kind = pid === shell.pid ? "shell" : (/--type=([a-z]+)/.exec(command)?.[1] ?? "browser");
      const kilobytes = Number(
        /Anonymous:\s+(\d+)/.exec(readFileSync(`/proc/${pid}/smaps_rollup`, "utf8"))?.[1],
      );
      found[kind] = (found[kind] ?? 0) + kilobytes / 1024;
    } catch {
      // it has just ended
    }
  }
  return found;
}

interface Beginning {
  environment?: object;
  /** Of the application that ran before. */
  data?: string;
  photo?: string;
  hour: number;
}

/** Starts the application, and measures it after an hour of use. */
async function begin({ environment = {}, data, photo, hour }: Beginning) {
  // Linux would set memory aside for each thread that ever worked, which only looks as if it were in use.
  const own = { NODE_OPTIONS: "--inspect-port=0", MALLOC_ARENA_MAX: "2" };
  const shell = startShell({ data, environment: { ...environment, ...own } });
  const speak = await shell.speak();
  await wait(5000);
  await inPage(speak, hurry, undefined);
  photo ??= await inPage(speak, takePhoto, undefined);
  await inPage(speak, live, [hour, photo] as const);
  return { shell, speak, photo, first: await sizes(speak, shell) };
}

async function month() {
  const gateway = await startServer({
    answer: () => (reply) => {
      reply.write({ role: "assistant", content: "好的。" });
      reply.end(0);
    },
  });
  const environment = { HALVEX_JOIN: gateway.switches.code() };
  const { shell, speak, photo, first } = await begin({ environment, hour: 0 });
  for (let hour = 1; hour <= hours; hour++) {
    await inPage(speak, live, [hour, photo] as const);
    // An hour has pauses, and eight seconds into one the browser does this by itself.
    await speak("HeapProfiler.collectGarbage");
    if (hour % 34 === 0) console.log(hour, await sizes(speak, shell));
  }
  const last = await sizes(speak, shell);
  await shell.stop();
  const { first: anew } = await begin({ data: shell.data, photo, hour: hours + 1 });
  await stopShells();
  await gateway.stop();
  return Object.fromEntries(
    ["shell", "browser", "renderer"].flatMap((kind) => [
      [`${kind}, MB`, last[kind]!],
      [`${kind}, times its size after the first hour (at most 1.2)`, last[kind]! / first[kind]!],
      [`${kind}, times its size an hour after a restart`, last[kind]! / anew[kind]!],
    ]),
  );
}

export const cases = [{ name: "a month without a restart", run: month }];
