import { type ChildProcess, spawn } from "node:child_process";
import type { Readable, Writable } from "node:stream";

export interface Message {
  id?: number;
  sessionId?: string;
  method?: string;
  params?: unknown;
  result?: unknown;
  error?: { message: string };
}

/** One run of a browser, spoken to in the DevTools protocol over a pipe, so that no port is open. */
export class Pipe {
  /** Settles with the reason. */
  readonly ended: Promise<Error>;
  #process: ChildProcess;
  #asked = new Map<number, { done(result: unknown): void; fail(error: Error): void }>();
  #last = 0;
  #end: Error | null = null;

  constructor(program: string, args: string[], heard: (message: Message) => void) {
    this.#process = spawn(program, ["--remote-debugging-pipe", ...args], {
      stdio: ["ignore", "ignore", "pipe", "pipe", "pipe"],
    });
    let complaint = "";
    this.#process.stderr?.on("data", (text) => {
      complaint = `${complaint}${text}`.slice(-1000);
    });
    this.#input.on("error", () => {}); // the end of the browser is heard below
    this.#read(this.#process.stdio[4] as Readable, (message) => {
      const waiting = this.#asked.get(message.id ?? 0);
      this.#asked.delete(message.id ?? 0);
      if (message.error) waiting?.fail(new Error(message.error.message));
      else waiting?.done(message.result);
      heard(message);
    });
    this.ended = new Promise((done) => {
      const end = (reason: Error) => {
        this.#end = reason;
        for (const { fail } of this.#asked.values()) fail(reason);
        this.#asked.clear();
        done(reason);
      };
      this.#process.once("exit", () => end(new Error(`The browser has ended. ${complaint}`.trim())));
      this.#process.once("error", end);
    });
  }

  get pid(): number | undefined {
    return this.#process.pid;
  }

  get #input() {
    return this.#process.stdio[3] as Writable;
  }

  #read(output: Readable, heard: (message: Message) => void) {
    let parts: Buffer[] = [];
    output.on("data", (data: Buffer) => {
      let rest = data;
      for (let end = rest.indexOf(0); end >= 0; end = rest.indexOf(0)) {
        const text = Buffer.concat([...parts, rest.subarray(0, end)]).toString();
        parts = [];
        rest = rest.subarray(end + 1);
        heard(JSON.parse(text));
      }
      if (rest.length > 0) parts.push(rest);
    });
  }

  /** Sends a message without waiting; answers its id. */
  post(message: Message): number {
    const id = ++this.#last;
    if (!this.#end) this.#input.write(`${JSON.stringify({ ...message, id })}\0`);
    return id;
  }

  /** A failure that nobody waits for is no fault: a window may go at any moment. */
  send<T>(method: string, params: object = {}, sessionId?: string): Promise<T> {
    const answer = new Promise<unknown>((done, fail) => {
      if (this.#end) fail(this.#end);
      else this.#asked.set(this.post({ method, params, sessionId }), { done, fail });
    });
    answer.catch(() => {});
    return answer as Promise<T>;
  }

  async close(): Promise<void> {
    this.send("Browser.close");
    const late = setTimeout(() => this.#process.kill("SIGKILL"), 3000);
    await this.ended;
    clearTimeout(late);
  }
}
