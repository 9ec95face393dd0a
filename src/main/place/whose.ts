import { existsSync, lstatSync, mkdirSync, readdirSync, readFileSync, renameSync, rmdirSync } from "node:fs";
import { join } from "node:path";
import { writeStored } from "../disk.ts";
import type { HostLayout } from "./layout.ts";

/** The account whose chats and files the gateway on this computer has, if that is known. */
function ownerOf({ state, account }: HostLayout): string | undefined {
  if (!existsSync(state) || !existsSync(account)) return undefined;
  return readFileSync(account, "utf8").trim() || undefined;
}

/** What nobody is named for belongs to this account. */
export function claim(layout: HostLayout, account: string): void {
  if (existsSync(layout.state) && ownerOf(layout) === undefined) writeStored(layout.account, account);
}

export const isOthers = (layout: HostLayout, account: string): boolean =>
  (ownerOf(layout) ?? account) !== account;

/**
 * The accounts with this name whose chats are here, the one that was used last first. Several may share it, and then a
 * number follows.
 */
export function namesakes(layout: HostLayout, name: string): { account: string; usedAt: number }[] {
  const { state, others } = layout;
  claim(layout, name);
  const here = new Map(
    (existsSync(others) ? readdirSync(others) : []).map((one) => [
      decodeURIComponent(one),
      join(others, one),
    ]),
  );
  const owner = ownerOf(layout);
  if (owner !== undefined) here.set(owner, state);
  return [...here]
    .filter(([account, folder]) => account.split("#")[0] === name && readdirSync(folder).length > 0)
    .map(([account, folder]) => ({ account, usedAt: usedAt(folder) }))
    .sort((one, other) => other.usedAt - one.usedAt);
}

const usedAt = (folder: string): number =>
  Math.max(
    ...[folder, ...readdirSync(folder).map((name) => join(folder, name))].map(
      (one) => lstatSync(one).mtimeMs,
    ),
  );

/**
 * Lets the gateway on this computer work for an account. What it did for another one is laid aside until that comes
 * back. A process that dies at any step leaves each account its own.
 */
export function handOver(layout: HostLayout, account: string): void {
  const { state, others } = layout;
  const aside = (one: string) => join(others, encodeURIComponent(one));
  if (existsSync(state) && readdirSync(state).length === 0) rmdirSync(state);
  const before = ownerOf(layout) ?? account;
  if (before !== account) {
    mkdirSync(others, { recursive: true, mode: 0o700 });
    renameSync(state, aside(before));
  }
  writeStored(layout.account, account);
  if (existsSync(state)) return;
  if (existsSync(aside(account))) renameSync(aside(account), state);
  else mkdirSync(state, { recursive: true, mode: 0o700 });
}
