import { useState } from "react";
import { nameIn, oneLine } from "../../../shared/visible.ts";
import {
  decideInlet,
  disconnectInlet,
  type InletBot,
  type InletKind,
  type InletRequest,
  inletKinds,
  loadInlets,
} from "../../app/inlets.ts";
import { useOps } from "../../app/store/store.ts";
import { staleText, useRemote } from "../../app/surroundings/remote.ts";
import { useRowSettled } from "../cards/settled.ts";
import { useActing } from "../kit/acting.ts";
import { Button } from "../kit/Button.tsx";
import { Confirm } from "../kit/Confirm.tsx";
import { useMember } from "../kit/page.ts";
import { InletRow } from "./InletRow.tsx";
import { InletSheet } from "./InletSheet.tsx";
import styles from "./Panel.module.css";
import { Problem, Section } from "./Section.tsx";

/** The chat services from which people reach the Bot. */
export function InletSection({ bot }: { bot: InletBot }) {
  const store = useOps();
  const { host, clock } = store;
  const member = useMember();
  const { data, error, reload } = useRemote(`inlets:${bot.id}`, () => loadInlets(host, bot.id), {
    every: 15_000,
  });
  const { busy, problem, act } = useActing();
  const [added, setAdded] = useState<{ kind: InletKind["id"]; note: string }>();
  const [adding, setAdding] = useState<InletKind>();
  const [leaving, setLeaving] = useState<InletKind>();

  const status = added && data?.status[added.kind];
  /** What its own row tells by then is not said twice. */
  const over = status && (!status.enabled || status.connected || status.running || status.error);

  const leave = async (kind: InletKind) => {
    setAdded(undefined);
    await act(`leave ${kind.id}`, () => disconnectInlet(store, bot.id, kind).finally(reload));
    setLeaving(undefined);
  };

  return (
    <Section title="在别处找它">
      <Problem text={problem || (data ? staleText(error) : error)} />
      {added && !over && (
        <p className={styles.note} role="status">
          {added.note}
        </p>
      )}
      {inletKinds.map((kind) => (
        <InletRow
          key={kind.id}
          bot={bot.id}
          kind={kind}
          status={data?.status[kind.id]}
          known={data !== undefined}
          waits={!error}
          onChanged={reload}
          onAdd={() => setAdding(kind)}
          onLeave={() => setLeaving(kind)}
        />
      ))}
      {data?.requests.map((request, place) => (
        <RequestRow key={request.id} request={request} place={place} onDecided={reload} />
      ))}
      {!member && data && data.requests.length > 0 && (
        <p className={styles.note}>批准后，对方也能把活交给它：它记得同样的事，用同样的工具。</p>
      )}
      {leaving && (
        <Confirm
          title={`断开 ${leaving.name}？`}
          action="断开"
          danger
          busy={busy !== ""}
          onCancel={() => setLeaving(undefined)}
          onConfirm={() => void leave(leaving)}
        >
          「{bot.name}」不再从 {leaving.name} 收消息，存下的 token 也会删掉。{leaving.name} 那边的 App
          要你自己去删。
        </Confirm>
      )}
      {adding && (
        <InletSheet
          bot={bot}
          kind={adding}
          onClose={() => setAdding(undefined)}
          onDone={(reloading) => {
            setAdding(undefined);
            const next = reloading ? "Bot 引擎正在重启一次来加载它，半分钟左右就好。" : "正在连接。";
            setAdded({ kind: adding.id, note: `${adding.name} 的 token 存好了，${next}` });
            void reload();
            clock.after(reloading ? 20_000 : 2000, () => void reload());
          }}
        />
      )}
    </Section>
  );
}

interface RequestRowProps {
  request: InletRequest;
  /** Among all that wait. */
  place: number;
  onDecided(): Promise<unknown>;
}

/** Somebody wants to write to the Bot. */
function RequestRow({ request, place, onDecided }: RequestRowProps) {
  const { host } = useOps();
  const member = useMember();
  const settled = useRowSettled(place);
  const { busy, problem, act } = useActing();
  const { sender, channel } = request;
  const name = nameIn(request.name);
  const decide = (approved: boolean) =>
    act(approved ? "approve" : "dismiss", () => decideInlet(host, request, approved).finally(onDecided));
  return (
    <>
      <div className={styles.row} data-ask>
        <span className={styles.words}>
          {/* Anybody can take any name there: one as long as a notice is cut, and who it is stands whole. */}
          {name ? <b>{name}</b> : oneLine(sender)} 想在{" "}
          {inletKinds.find(({ id }) => id === channel)?.name ?? channel} 上私信它
          {name && <span className={styles.whole}>{oneLine(sender)}</span>}
        </span>
        {!member && (
          <>
            <Button
              size={28}
              tone="main"
              disabled={busy !== ""}
              early={!settled}
              onClick={() => void decide(true)}
            >
              批准
            </Button>
            <Button size={28} disabled={busy !== ""} early={!settled} onClick={() => void decide(false)}>
              忽略
            </Button>
          </>
        )}
      </div>
      <Problem text={problem} />
    </>
  );
}
