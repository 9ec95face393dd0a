import { isTooDeep } from "../shared/read.ts";
import type { GatewayEvent } from "../shared/records.ts";

export const PROTOCOL_VERSION = 4;

/** What a person's connection asks for; a member of somebody else's cloud computer may do less. */
export const operatorScopes = (member: boolean): string[] =>
  (member ? ["read", "write", "approvals", "questions"] : ["admin", "read", "write", "approvals"]).map(
    (scope) => `operator.${scope}`,
  );

/** Texts on the wire: requests with their answers, and events that the gateway sends unasked. */
export type Frame =
  | { id: string; method: string; params?: unknown }
  | { id: string; result: unknown }
  | { id: string; error: { message: string; details?: unknown } }
  | (GatewayEvent & { seq?: number });

export type EventFrame = Extract<Frame, { event: unknown }>;

/** The reasons of a refused connection that the client itself tells apart. */
export const refusal = {
  /** The gateway does not know this device, or no longer. */
  pairingRequired: "PAIRING_REQUIRED",
  /** A setup code's token, a shared token or a password that does not fit or has run out. */
  credentialRejected: "CREDENTIAL_REJECTED",
  /** A stored device token that no longer counts; the device itself may still be known. */
  deviceTokenRejected: "DEVICE_TOKEN_REJECTED",
  deviceInvalid: "DEVICE_INVALID",
  scopeRefused: "SCOPE_REFUSED",
  protocolMismatch: "PROTOCOL_MISMATCH",
} as const;

/** An answer of the gateway, or the end of a request that got none. */
export class GatewayError extends Error {
  override name = "GatewayError";
  details?: unknown;

  constructor(message: string, details?: unknown) {
    super(message);
    this.details = details;
  }
}

/** The gateway takes no request of that size. */
export class TooLarge extends GatewayError {
  override name = "TooLarge";
}

export function readConnectErrorDetailCode(details: unknown): string | null {
  const code = (details as { code?: unknown } | null | undefined)?.code;
  return typeof code === "string" ? code : null;
}

/** Null for whatever is no frame. */
export function readFrame(text: string): Frame | null {
  let frame: Record<string, unknown> | null;
  try {
    frame = JSON.parse(text);
  } catch {
    return null;
  }
  if (typeof frame !== "object" || frame === null) return null;
  const { id, method, event, seq, error } = frame;
  const unfit = isTooDeep(frame);
  if (typeof event === "string")
    return {
      event: event as GatewayEvent["event"],
      ...(!unfit && { payload: frame.payload }),
      ...(typeof seq === "number" && { seq }),
    };
  if (typeof id !== "string") return null;
  if (unfit) return { id, error: { message: "网关的回答读不懂" } };
  if (typeof method === "string") return { id, method, params: frame.params };
  if (typeof error !== "object" || error === null) return { id, result: frame.result };
  const { message, details } = error as Record<string, unknown>;
  return { id, error: { message: typeof message === "string" ? message : "", details } };
}
