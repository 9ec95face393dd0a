/*
 * Shows the account's plan, how much of its credits is used, and what can be done about running
 * out. The session's answer passes through readPlan, and the resulting account feeds every row.
 * Switching extra credits posts the wish and shows the account that comes back; if readPlan makes
 * nothing of that answer, the earlier account stays. Owners see no credit rows, only the plan and
 * its usage.
 */
import type { AccountPlan } from "../../../shared/cloud/account.ts";
import { dateWords } from "../../app/model/time.ts";
import { useStore } from "../../app/store/store.ts";
import { useRemote } from "../../app/surroundings/remote.ts";
import { useMember } from "../kit/page.ts";
import { Group, Row } from "../kit/Settings.tsx";
import { Meter } from "./Meter.tsx";
import styles from "./Pages.module.css";
import { describePlan, readPlan } from "./plan.ts";
import { SwitchRow } from "./rows.tsx";

/**
 * Written in the device's own time zone, with month and day but no year.
 */
const clock = (at: number) =>
  new Date(at).toLocaleString("zh-CN", {
    month: "long",
    day: "numeric",
    hour: "2-digit",
    minute: "2-digit",
    hour12: false,
  });

/**
 * Groups by thousands, so 6500 becomes "6,500".
 */
const grouped = (value: number) => value.toLocaleString("en-US");

/** The account's plan and its credits; not there when the cloud service can't be asked. */
export function PlanGroup() {
  const [local, { host }] = useStore(({ link }) => link.place === "local");
  const { data: account, update } = useRemote(
    "plan",
    async () => readPlan(await host.session("/session/plan")),
    {
      persist: false,
    },
  );
  const guest = useMember();
  // Covers both the time before an answer and an answer readPlan can't use: the group is simply
  // missing, without an error.
  if (!account) return null;
  const { plan, credits, usage, percent, resetsAt, blocked, billingUrl, managed } = account;
  const owner = plan.id === "owner";
  const trial = plan.id === "trial";
  /** Where the service ends up is where the switch stands. */
  const spend = async (useExtra: boolean) =>
    update(readPlan(await host.session("/session/plan", { method: "POST", body: { useExtra } })) ?? account);

  // Without a billing address this gives nothing to click, while the row around it remains.
  const link = (label: string) =>
    billingUrl && (
      <a className={styles.link} href={billingUrl} target="_blank" rel="noreferrer">
        {label}
      </a>
    );
  // Tried in order: the owner just views the plan, and anyone not blocked manages it. Of those who
  // are blocked, a trial is pointed to the plans and the rest to buying credits.
  const action = owner ? "查看计划" : !blocked ? "管理计划" : trial ? "选方案" : "买积分";
  // Decides whether buying is suggested when no extra credits are left. A managed plan priced at 0
  // still qualifies; a free one that isn't managed gets no row about extra credits.
  const paid = plan.priceUsd > 0 || managed;
  return (
    <Group title="我的计划" note={!owner && "按积分算：一条消息约 8 积分。"}>
      <Row title={plan.name} note={describePlan(account)}>
        {link(action)}
      </Row>
      {!owner && credits && (
        <Row
          title={trial ? "试用额度" : "本周"}
          note={`${grouped(credits.used)} / ${grouped(credits.weekly)} 积分，${clock(resetsAt)} ${trial ? "结束" : "重置"}`}
          tone={percent >= 90 ? "warning" : undefined}
        >
          <Meter percent={percent} />
          <span className={styles.value}>{Math.round(percent)}%</span>
        </Row>
      )}
      {!owner && credits && credits.extra > 0 && (
        <SwitchRow
          title="加购积分"
          label="周额度用完后用加购积分"
          note={extraText(credits)}
          value={credits.useExtra}
          disabled={guest}
          onChange={spend}
        />
      )}
      {!owner && credits && credits.extra === 0 && paid && (
        <Row title="加购积分" note={extraText(credits)}>
          {link("买积分")}
        </Row>
      )}
      {local ? (
        <Row title="模型调用">
          <span className={styles.value}>{grouped(usage.requests)} 次</span>
        </Row>
      ) : (
        <Row title="云端运行" note={`模型调用 ${grouped(usage.requests)} 次，云端醒着每小时 100 积分`}>
          <span className={styles.value}>{usage.computeHours} 小时</span>
        </Row>
      )}
    </Group>
  );
}

function extraText({ extra, extraExpiresAt, useExtra }: NonNullable<AccountPlan["credits"]>): string {
  // No balance to report, so this explains buying instead. It goes with the row that has a link
  // and no switch.
  if (extra === 0) return "周额度用完后可以买，$10 = 6,500 积分";
  const ends = extraExpiresAt ? `，最早 ${dateWords(extraExpiresAt)} 过期` : "";
  // With 6500 extra and useExtra on, this gives "余额 6,500，周额度用完后接着扣", followed by the earliest
  // expiry if one is known.
  return `余额 ${grouped(extra)}，${useExtra ? "周额度用完后接着扣" : "现在不会扣"}${ends}`;
}
