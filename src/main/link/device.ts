/*
 * Gathers what a gateway is told about this computer: its name, its system and the client that
 * runs on it. The lookups take platform and paths from a parameter that defaults to the real
 * machine, so a caller can put others in their place. One that finds nothing answers with an empty
 * string, and its caller falls back on something plainer.
 */
import { execFile } from "node:child_process";
import { readFileSync } from "node:fs";
import { hostname, release } from "node:os";
import type { ConnectOptions } from "../../gateway/connect.ts";

/** This computer and its tools. */
interface Machine {
  platform: string;
  /** Tells a Mac's name. */
  scutil: string;
  /** Holds a Mac's version. */
  versionFile: string;
}

export const machine: Machine = {
  platform: process.platform,
  scutil: "/usr/sbin/scutil",
  versionFile: "/System/Library/CoreServices/SystemVersion.plist",
};

const ask = (tool: string, args: string[]): Promise<string> =>
  new Promise((done) => {
    // A missing tool, a failed exit and the two-second limit all end here, so the promise resolves
    // instead of rejecting.
    execFile(tool, args, { timeout: 2000 }, (error, out) => done(error ? "" : out.trim()));
  });

/** The name that the person gave this computer. */
export async function deviceName({ platform, scutil } = machine): Promise<string> {
  const given = platform === "darwin" ? await ask(scutil, ["--get", "ComputerName"]) : "";
  // An empty answer counts as none, hence `||`. The host name loses its suffix: "Studio.local"
  // becomes "Studio".
  return given || hostname().replace(/\.local$/i, "");
}

function macVersion(file: string): string {
  try {
    const [, version = ""] =
      /<key>ProductVersion<\/key>\s*<string>([^<]*)</.exec(readFileSync(file, "utf8")) ?? [];
    return version;
  } catch {
    return "";
  }
}

export function systemName({ platform, versionFile } = machine): string {
  // Without a version, "macOS " is trimmed to "macOS".
  if (platform === "darwin") return `macOS ${macVersion(versionFile)}`.trim();
  return platform === "win32" ? `Windows ${release()}` : platform;
}

/** How this application introduces itself to gateways. */
export function introduction(
  version: string,
  on = machine,
): Pick<ConnectOptions, "clientName" | "clientDisplayName" | "clientVersion" | "platform" | "deviceFamily"> {
  const mac = on.platform === "darwin";
  return {
    clientName: mac ? "vezuzido-macos" : "vezuzido-linux",
    clientDisplayName: "Halvex Bot",
    clientVersion: version,
    platform: mac ? systemName(on) : on.platform,
    deviceFamily: mac ? "Mac" : "PC",
  };
}
