/*
 * Lists the purchases the person has allowed routines to make and lets them take back the active
 * ones. The list comes from the host session by way of readGrants, which also orders it, and
 * grantNote sums up each row. Taking one back goes through a confirmation, then a DELETE, then a
 * reload, so the row's new state comes from the service and isn't assumed here.
 */
import { useState } from "react";
import { type Grant, readGrant } from "../../../shared/cloud/vault.ts";
import { many, record } from "../../../shared/read.ts";
import { unlessDone } from "../../app/see-through.ts";
import { useOps } from "../../app/store/store.ts";
import { useRemote } from "../../app/surroundings/remote.ts";
import { lastDayText, moneyText } from "../cards/parts/card-texts.ts";
import { useActing } from "../kit/acting.ts";
import { Button } from "../kit/Button.tsx";
import { Confirm } from "../kit/Confirm.tsx";
import { Group, Row, when } from "../kit/Settings.tsx";
import styles from "./Pages.module.css";
import { Problem } from "./Problem.tsx";

/**
 * Keyed by the status values of Grant, so a new status needs a word here. It serves both the note
 * and the label that replaces the button.
 */
const states = { active: "生效中", used: "已用掉", revoked: "已收回", expired: "已过期" };

export function readGrants(answer: unknown): Grant[] {
  const grants = many(readGrant)(record(answer).grants);
  const rank = ({ status }: Grant) => (status === "active" ? 0 : 1);
  // Active grants come first, and within each half the latest deadline leads. Given active until
  // 100, used until 300 and active until 200, the order is active 200, active 100, used 300.
  return grants.sort((one, other) => rank(one) - rank(other) || other.until - one.until);
}

function grantNote(grant: Grant): string {
  const { site, price, maxTotal, total, currency, cardLabel, status, usedAt, until } = grant;
  // A used grant with a known time tells when it was bought, and for how much if a total is there.
  // An active one tells its last day. Everything else, including a used grant without a time,
  // falls back to the word in states.
  const state =
    status === "used" && usedAt
      ? `${when(usedAt)}买了${total ? ` ${moneyText(total, currency)}` : ""}`
      : status === "active"
        ? `到 ${lastDayText(until)}`
        : states[status];
  const limit = `${price && `不高于 ${price} · `}最多 ${moneyText(maxTotal, currency)}`;
  // Empty parts are dropped before joining, so a missing card label leaves no doubled separator.
  return [site, limit, cardLabel, state].filter(Boolean).join(" · ");
}

/** What routines may buy by themselves, once each. */
export function Grants() {
  const { host } = useOps();
  const read = async () => readGrants(await host.session("/session/vault/grants"));
  const { data: grants = [], reload } = useRemote("grants", read, { persist: false });
  const [taking, setTaking] = useState<Grant>();
  const { problem, beside } = useActing();
  // The list defaults to empty, so the group is absent both while loading and when there are no
  // grants.
  if (grants.length === 0) return null;
  const take = async ({ id }: Grant) => {
    // The second function reads the list afresh and answers true when no active grant has this id
    // any more. A grant that has vanished counts as taken back just like one whose status has
    // changed.
    await unlessDone<unknown>(
      () => host.session(`/session/vault/grants/${encodeURIComponent(id)}`, { method: "DELETE" }),
      async () => !(await read()).some((grant) => grant.id === id && grant.status === "active"),
    );
    await reload();
  };
  return (
    <>
      <Group
        owners
        title="购买授权"
        note="你允许例行任务降价时直接买一次的商品。每个只能用一次，超过上限、换了网站或过了截止日都不会付款。"
      >
        {grants.map((grant) => (
          <Row key={grant.id} title={grant.item} note={grantNote(grant)}>
            {grant.status === "active" ? (
              <Button size={28} aria-description={grant.item} onClick={() => setTaking(grant)}>
                收回
              </Button>
            ) : (
              <span className={styles.value}>{states[grant.status]}</span>
            )}
          </Row>
        ))}
        {problem && <Row tone="danger" title={<Problem>{problem}</Problem>} />}
      </Group>
      {taking && (
        <Confirm
          title={`收回「${taking.item}」的购买授权？`}
          action="收回"
          danger
          onCancel={() => setTaking(undefined)}
          onConfirm={() => {
            // Clearing the state closes the dialog, yet the next line still has the grant: this
            // closure holds the value from its own render.
            setTaking(undefined);
            void beside(() => take(taking), undefined, "没收回");
          }}
        >
          收回后例行到价时不会再自动下单，会先问你。
        </Confirm>
      )}
    </>
  );
}
