import { appendFile } from "node:fs";
import { basename, join } from "node:path";
import type { Desktop } from "./desktop/desktop.ts";

/** The programs that only a Mac has, and what a development run starts them with. */
export interface Programs {
  osascript: string;
  /** Tells what the computer is made of. */
  ioreg: string;
  /** The system's launcher. */
  open: string;
  screencapture: string;
  /** The converter of documents. */
  textutil: string;
  /** The converter of pictures. */
  sips: string;
  screenApp: string;
  meeting: { recorder: string; args: string[]; log?(text: string): void };
  dictation: { program: string; args: string[] };
  /** What the gateway on this computer needs. */
  host: { launchctl: string; lsof: string; caffeinate: string; pkill: string; cp: string; xattr: string };
}

function meetingArgs({
  HALVEX_MEETING_FILE: file,
  HALVEX_MEETING_AS: as = "",
  HALVEX_MEETING_ARGS: more = "",
}: NodeJS.ProcessEnv) {
  const side = as === "me" || as === "both" ? as : "them";
  return [...(file ? ["--file", file, "--as", side] : []), ...more.split(" ").filter(Boolean)];
}

/** In a development run the folder HALVEX_TOOLS may hold stand-ins for all of them, and recordings their voices. */
export function macPrograms(
  { packaged, resources }: Pick<Desktop, "packaged" | "resources">,
  environment = process.env,
): Programs {
  const own: NodeJS.ProcessEnv = packaged ? {} : environment;
  const { HALVEX_TOOLS: tools, HALVEX_DICTATE_FILE: voice, HALVEX_MEETING_LOG: log } = own;
  const at = (...path: string[]) => (tools ? join(tools, basename(join(...path))) : join(...path));
  return {
    osascript: at("/usr/bin/osascript"),
    ioreg: at("/usr/sbin/ioreg"),
    open: at("/usr/bin/open"),
    screencapture: at("/usr/sbin/screencapture"),
    textutil: at("/usr/bin/textutil"),
    sips: at("/usr/bin/sips"),
    screenApp: at(resources, packaged ? "../Helpers" : "helper", "Halvex Bot Computer Use.app"),
    meeting: {
      recorder: at(resources, "bin/halvex-meeting"),
      args: meetingArgs(own),
      ...(log && { log: (text: string) => appendFile(log, text, () => {}) }),
    },
    dictation: { program: at(resources, "bin/halvex-dictate"), args: voice ? ["--file", voice] : [] },
    host: {
      launchctl: at("/bin/launchctl"),
      lsof: at("/usr/sbin/lsof"),
      caffeinate: at("/usr/bin/caffeinate"),
      pkill: at("/usr/bin/pkill"),
      cp: "/bin/cp",
      xattr: at("/usr/bin/xattr"),
    },
  };
}
