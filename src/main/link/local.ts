/** The gateway on this computer, as far as the link leans on it. */
export interface LocalGateway {
  /** Its WebSocket address. */
  readonly socket: string;
  /** Its HTTP side, which hands out files. */
  readonly http: string;
  /** The folder in which it keeps its chats and files. */
  readonly state: string;
  /** The token that lets this application in; fails while nothing is installed. */
  token(): Promise<string>;
  /** Its control server says that it is ready. */
  running(): Promise<boolean>;
  /** Asks its control server; the answer is the JSON that it gives. */
  control(path: string, init?: { method?: string; body?: unknown }): Promise<unknown>;
  /** Starts it, or starts it anew. */
  start(): Promise<void>;
}
