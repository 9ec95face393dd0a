/*
 * Finds the handler for a request in a table of routes and turns its outcome into a status and a
 * body. Routes are tried in the table's order and the first that fits answers. A handler refuses
 * by throwing a Refusal, whose message becomes the body; other errors pass on to the caller.
 */
import { type Raw, record } from "../../../../shared/read.ts";
import type { SessionInit } from "../../../../shared/records.ts";
import type { CloudReply } from "../contract.ts";

interface Asked {
  /** What stands in the path where the route says ":id". */
  id: string;
  query: URLSearchParams;
  body: Raw;
}

/** "<method> <path>" to its answer; a part ":id" stands for anything. */
export type Routes = Record<string, (asked: Asked) => unknown>;

/** An answer that is no success. */
export class Refusal extends Error {
  readonly status: number;

  constructor(status: number, message: string) {
    super(message);
    this.status = status;
  }
}

/**
 * Undefined means no match, while a match without ":id" gives "", so callers must compare with
 * undefined and not test for truth. "/a/:id" against "/a/b%20c" gives "b c".
 */
function idIn(pattern: string, path: string): string | undefined {
  const wanted = pattern.split("/");
  const parts = path.split("/");
  // Equal length is required, so ":id" stands for exactly one part of the path.
  if (wanted.length !== parts.length) return undefined;
  if (!wanted.every((part, place) => part === ":id" || part === parts[place])) return undefined;
  return decodeURIComponent(parts[wanted.indexOf(":id")] ?? "");
}

export function answerRoute(routes: Routes, address: string, init: SessionInit = {}): CloudReply {
  const [path = "", query = ""] = address.split("?");
  const method = init.method ?? "GET";
  for (const [route, answer] of Object.entries(routes)) {
    const [verb, pattern = ""] = route.split(" ");
    const id = verb === method ? idIn(pattern, path) : undefined;
    if (id === undefined) continue;
    try {
      return {
        status: 200,
        body: answer({ id, query: new URLSearchParams(query), body: record(init.body) }),
      };
    } catch (error) {
      if (error instanceof Refusal) return { status: error.status, body: error.message };
      throw error;
    }
  }
  return { status: 404 };
}
