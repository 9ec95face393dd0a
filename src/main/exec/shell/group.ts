import { execFile } from "node:child_process";

/** "[[days-]hours:]minutes:seconds" */
function secondsIn(time: string): number {
  const [days, clock = days] = time.includes("-") ? time.split("-") : ["0", time];
  return clock!.split(":").reduce((sum, part) => sum * 60 + Number(part), 0) + 86_400 * Number(days);
}

/**
 * The processes of a group whose leader ended at that time. The system may give its number to another program once
 * the group is empty; whatever began only then doesn't count.
 */
export const membersOf = (group: number, ended: number, now: number): Promise<number[]> =>
  new Promise((done) => {
    execFile("/bin/ps", ["-axo", "pid=,pgid=,etime=,stat="], { timeout: 5000 }, (error, out) => {
      if (error) return done([]);
      const lines = out.split("\n").map((line) => line.trim().split(/\s+/));
      const members = lines.filter(
        ([, own, time = "", stat = ""]) =>
          Number(own) === group && !stat.startsWith("Z") && now - 1000 * secondsIn(time) < ended + 1000,
      );
      done(members.map(([pid]) => Number(pid)));
    });
  });
