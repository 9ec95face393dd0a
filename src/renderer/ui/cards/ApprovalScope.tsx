import { useState } from "react";
import type { Approval } from "../../../shared/records.ts";
import { accountBehind, appOf, loadDirectory, whoOf } from "../../app/connectors.ts";
import { useRemote } from "../../app/surroundings/remote.ts";
import { WordButton } from "../kit/Button.tsx";
import { usePage } from "../kit/page.ts";
import styles from "./Approval.module.css";
import { rightsLink } from "./approvals.ts";
import { Exact } from "./parts/Exact.tsx";

/** What stands below their question is what the Bot says that it wants. */
const purposeful = new Set(["vault.use", "screen.control"]);

/** Why it asks, with the ways to change that, and what exactly it wants to do. */
export function ApprovalScope({ approval }: { approval: Approval }) {
  const { id, pause, plugin, settings, code, detail, remark, exec } = approval;
  const { follow } = usePage();
  const [shown, setShown] = useState({ code: true, remark: false });
  const turn = (what: keyof typeof shown) => setShown({ ...shown, [what]: !shown[what] });
  const rights = rightsLink(approval);
  const text = code ?? (exec ? undefined : detail);
  return (
    <>
      <p className={styles.scope}>
        <span>
          {pause ? `停下来是因为：${pause}` : "这台 Mac · 所有 Bot 共用这个设置，随时可以在设置里改"}
        </span>
        {pause && rights && <WordButton onClick={() => follow(rights)}>改权限</WordButton>}
        {pause && settings && (
          <WordButton onClick={() => follow(`halvexbot://settings?id=${encodeURIComponent(settings)}`)}>
            去改
          </WordButton>
        )}
        {plugin && code && (
          <WordButton aria-expanded={shown.code} onClick={() => turn("code")}>
            {shown.code ? "收起参数" : "看参数"}
          </WordButton>
        )}
        {remark && (
          <WordButton aria-expanded={shown.remark} onClick={() => turn("remark")}>
            {shown.remark ? "收起审查原话" : "看审查原话"}
          </WordButton>
        )}
      </p>
      {plugin && <Account server={plugin.server} />}
      {shown.remark && <p className={styles.small}>{remark}</p>}
      {text && purposeful.has(approval.command) && <p className={styles.small}>Bot 说它要用来：</p>}
      {text && (!plugin || shown.code) && <Exact card={id} text={text} />}
    </>
  );
}

/** In whose name it would be done, where the person has several accounts of the app. */
function Account({ server }: { server: string }) {
  const { host } = usePage();
  const { data } = useRemote("connectors", () => loadDirectory(host));
  const { connections = [] } = data ?? {};
  const account = accountBehind(server, connections);
  const several = account && connections.filter((one) => appOf(one) === appOf(account)).length > 1;
  return several ? <p className={styles.small}>账号：{whoOf(account)}</p> : null;
}
