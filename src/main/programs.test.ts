import { expect, test } from "vitest";
import { macPrograms } from "./programs.ts";

const environment = {
  HALVEX_TOOLS: "/stands",
  HALVEX_MEETING_FILE: "/talk.wav",
  HALVEX_MEETING_ARGS: " --fast  --loop",
  HALVEX_DICTATE_FILE: "/voice.wav",
};

test("a development run may name stand-ins and recordings; the finished application runs its own programs alone", () => {
  const own = macPrograms({ packaged: true, resources: "/App/Contents/Resources" }, environment);
  expect(own).toEqual({
    osascript: "/usr/bin/osascript",
    ioreg: "/usr/sbin/ioreg",
    open: "/usr/bin/open",
    screencapture: "/usr/sbin/screencapture",
    textutil: "/usr/bin/textutil",
    sips: "/usr/bin/sips",
    screenApp: "/App/Contents/Helpers/Halvex Bot Computer Use.app",
    meeting: { recorder: "/App/Contents/Resources/bin/halvex-meeting", args: [] },
    dictation: { program: "/App/Contents/Resources/bin/halvex-dictate", args: [] },
    host: {
      launchctl: "/bin/launchctl",
      lsof: "/usr/sbin/lsof",
      caffeinate: "/usr/bin/caffeinate",
      pkill: "/usr/bin/pkill",
      cp: "/bin/cp",
      xattr: "/usr/bin/xattr",
    },
  });
  expect(macPrograms({ packaged: false, resources: "/source" }, environment)).toMatchObject({
    osascript: "/stands/osascript",
    screenApp: "/stands/Halvex Bot Computer Use.app",
    meeting: { args: ["--file", "/talk.wav", "--as", "them", "--fast", "--loop"] },
    dictation: { program: "/stands/halvex-dictate", args: ["--file", "/voice.wav"] },
  });
});
