/** What a socket tells the client that opened it. After `close` it says nothing more. */
export interface SocketEvents {
  message(text: string): void;
  /** Something has come from the other end, if only a part of a message. */
  alive(): void;
  /** `close` still follows. */
  error(error: Error): void;
  close(code: number, reason: string): void;
}

export interface GatewaySocket {
  send(text: string): void;
  /** Among others 1000, 1008, 4000 and 4008; a page's own socket takes only 1000 and 3000 to 4999. */
  close(code: number, reason: string): void;
  /** Whether parts of messages still wait to leave, as large ones do on a slow line. */
  busy?(): boolean;
  /** Asks the other end for a sign of life; absent where the platform has none. */
  ping?(): void;
}

/** Opens one WebSocket. The events come later, never within this call. */
export type OpenSocket = (
  url: string,
  headers: Record<string, string> | undefined,
  events: SocketEvents,
) => GatewaySocket;
