/*
 * Keeps scheduled jobs and the history of their runs, and plays a trial run into a chat on demand.
 * Every edit of the job list goes through `change`, which raises the revision that callers may
 * send back to detect a clash. A run puts its prompt into the session and starts a script; its
 * history entry is made only when the scripted answer is written.
 */
import type { JobRow, Schedule } from "../../../../shared/methods/bots.ts";
import { isRecord, numeric, record, worded } from "../../../../shared/read.ts";
import type { Methods, Realm } from "../realm.ts";
import { type Script, said, start, tell } from "../runs.ts";
import { due } from "../schedule.ts";
import { type JobRun, seedJobs, seedRuns } from "../seeds/routines.ts";
import { mainKey, sessionOf } from "../sessions.ts";

const asItCame = (schedule: unknown) => record(schedule) as unknown as Schedule;

export function routineMethods(realm: Realm): Methods {
  const { began, clock } = realm;
  let jobs: JobRow[] = seedJobs(began);
  // New runs go to the front, the end from which cron.runs takes its limit.
  let runs: JobRun[] = seedRuns(began);
  let configRevision = 1;

  const jobOf = (id: unknown): JobRow => {
    const job = jobs.find((one) => one.id === id);
    if (!job) throw new Error("没有这个例行任务");
    return job;
  };

  function change(next: JobRow[]): void {
    jobs = next;
    configRevision += 1;
  }

  /** The prompt and the answer stand in the chat as a routine leaves them there. */
  function runNow(job: JobRow): void {
    // The target "session:abc" leads to the chat "abc"; a job without a target runs in its Bot's
    // main chat.
    const session = sessionOf(realm, job.sessionTarget?.replace(/^session:/, "") ?? mainKey(job.agentId));
    const begun = clock.now();
    const summary = "这是演示里的一次试跑，没有真的去查。";
    const script: Script = (reply) => {
      const out = reply.stream(1200, summary);
      reply.at(out, () => {
        // Read before this run is added, and counted over all jobs: with 4 runs in the list, the
        // id ends in 5.
        const runId = `cron:${job.id}:${runs.length + 1}`;
        reply.write({ ...said(summary), vezuzidoAutomation: { kind: "cron", jobId: job.id, runId } });
        const ended = clock.now();
        runs = [
          {
            jobId: job.id,
            action: "finished",
            ts: ended,
            runAtMs: begun,
            status: "ok",
            summary,
            durationMs: ended - begun,
            usage: { total_tokens: 1200 },
          },
          ...runs,
        ];
        job.state = { lastRunAtMs: ended, lastRunStatus: "ok", consecutiveErrors: 0 };
      });
      reply.end(out + 100);
    };
    // The prompt goes in before the script starts, so that it stands above the answer. An empty
    // message falls back on the job's name.
    tell(realm, session, {
      role: "user",
      content: worded(job.payload?.message) || job.name,
      provenance: {
        kind: "internal_system",
        sourceTool: "cron",
        sourcePromptPrefix: `[cron:${job.id} ${job.name}]`,
      },
    });
    start(realm, session, script);
  }

  return {
    "cron.list": ({ agentId }) => ({
      jobs: jobs.filter((job) => agentId === undefined || job.agentId === agentId),
      configRevision,
    }),

    "cron.add"({ name, agentId, schedule, sessionTarget, payload, declarationKey, enabled }) {
      // An empty target becomes undefined, because the ?? in runNow would let an empty string
      // through as a session key.
      const job: JobRow = {
        id: realm.uuid(),
        name: worded(name),
        agentId: worded(agentId),
        enabled: enabled !== false,
        schedule: asItCame(schedule),
        sessionTarget: worded(sessionTarget) || undefined,
        declarationKey: worded(declarationKey) || undefined,
        payload: { kind: "agentTurn", message: worded(record(payload).message) },
        nextRunAtMs: due(asItCame(schedule), clock.now()),
      };
      change([...jobs, job]);
      return { id: job.id };
    },

    "cron.update"({ id, patch, expectedConfigRevision }) {
      // If two callers have both read revision 1, the first update makes it 2 and the second
      // throws. Leaving the revision out skips the check.
      if (expectedConfigRevision !== undefined && expectedConfigRevision !== configRevision)
        throw new Error("例行任务刚刚在别处改过了，再试一次");
      const job = jobOf(id);
      const { enabled, schedule } = record(patch);
      // The next due time is worked out anew only when a schedule comes with the patch; switching
      // a job on or off leaves it as it stood.
      const next = {
        ...job,
        enabled: typeof enabled === "boolean" ? enabled : job.enabled,
        ...(isRecord(schedule) && {
          schedule: asItCame(schedule),
          nextRunAtMs: due(asItCame(schedule), clock.now()),
        }),
      };
      change(jobs.map((one) => (one === job ? next : one)));
      return {};
    },

    "cron.remove"({ id }) {
      change(jobs.filter((job) => job.id !== id));
      return { removed: true };
    },

    "cron.run"({ id }) {
      runNow(jobOf(id));
      return { ok: true, enqueued: true };
    },

    "cron.runs": ({ id, limit }) => ({
      entries: runs.filter(({ jobId }) => jobId === id).slice(0, numeric(limit)),
    }),
  };
}
