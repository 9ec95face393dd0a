import { Failure } from "../../shared/calls.ts";
import type { Clock } from "../../shared/clock.ts";
import type { CommandMeta } from "../../shared/commands.ts";

/** An answer needs a moment to reach the gateway. */
const margin = 1000;

/** How long a call may still take, for its answer to arrive in time. */
export const timeLeft = (endsAt: number, clock: Clock): number => Math.max(0, endsAt - clock.now() - margin);

/** What comes of the work, or of `late` where that takes longer than the call lasts. */
export function inTime<T>(
  work: Promise<T>,
  endsAt: number,
  clock: Clock,
  late: () => T | Promise<T>,
): Promise<T> {
  let cancel = () => {};
  const over = new Promise<void>((done) => {
    cancel = clock.after(timeLeft(endsAt, clock), done);
  });
  return Promise.race([work, over.then(late)]).finally(cancel);
}

/** Whoever only hears that nobody answered does it all again. */
export function unfinished(command: string, { write }: CommandMeta): Failure {
  const [message, next] = command.startsWith("screen.")
    ? [
        "屏幕操作超时了，先 observe 看看现在是什么样子，不要直接重复点",
        "换个工具——先用 screen_observe 看这一步做没做成，再决定要不要重做",
      ]
    : write
      ? [
          "到时间还没做完，可能已经做成了，也可能过一会儿才做成",
          "换个工具——先看看做成了没有，不要直接再做一次，也不要告诉用户没有执行",
        ]
      : ["到时间还没读完", "重试——缩小范围再读一次"];
  return new Failure("TIMEOUT", `${message}\n下一步：${next}`);
}
