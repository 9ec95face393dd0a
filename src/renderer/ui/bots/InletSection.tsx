import { useState } from "react";
import { messageOf } from "../../../shared/scrub.ts";
import { oneLine } from "../../../shared/visible.ts";
import { useStore } from "../../app/store/store.ts";
import { useRemote } from "../../app/surroundings/remote.ts";
import { Button } from "../kit/Button.tsx";
import { Confirm } from "../kit/Confirm.tsx";
import { InletRow } from "./InletRow.tsx";
import { InletSheet } from "./InletSheet.tsx";
import {
  decideInlet,
  disconnectInlet,
  type InletBot,
  type InletKind,
  type InletRequest,
  inletKinds,
  loadInlets,
  setInletEnabled,
} from "./inlets.ts";
import styles from "./Panel.module.css";
import { Section } from "./Section.tsx";

interface InletSectionProps {
  bot: InletBot;
  /** A member of somebody else's cloud computer, who changes nothing. */
  member: boolean;
}

/** The chat services from which people reach the Bot. */
export function InletSection({ bot, member }: InletSectionProps) {
  const [ready, store] = useStore(({ link }) => link.phase === "ready");
  const { host } = store;
  const { data, error, reload } = useRemote(
    ready ? `inlets:${bot.id}` : undefined,
    () => loadInlets(host, bot.id),
    { every: 15_000 },
  );
  const [problem, setProblem] = useState("");
  const [added, setAdded] = useState<{ kind: InletKind["id"]; note: string }>();
  const [adding, setAdding] = useState<InletKind>();
  const [leaving, setLeaving] = useState<InletKind>();

  const status = added && data?.status[added.kind];
  /** What its own row tells by then is not said twice. */
  const over = status?.connected || status?.running || status?.error;

  const act = async (work: Promise<unknown>) => {
    setAdded(undefined);
    try {
      await work;
      setProblem("");
    } catch (reason) {
      setProblem(messageOf(reason));
    }
    await reload();
  };

  return (
    <Section title="在别处找它">
      {(problem || error) && (
        <p className={styles.problem} role="alert">
          {problem || error}
        </p>
      )}
      {added && !over && (
        <p className={styles.note} role="status">
          {added.note}
        </p>
      )}
      {inletKinds.map((kind) => (
        <InletRow
          key={kind.id}
          kind={kind}
          status={data?.status[kind.id]}
          known={data !== undefined}
          member={member}
          onSwitch={(on) => void act(setInletEnabled(store, bot.id, kind, on))}
          onAdd={() => setAdding(kind)}
          onLeave={() => setLeaving(kind)}
        />
      ))}
      {data?.requests.map((request) => (
        <RequestRow
          key={request.id}
          request={request}
          member={member}
          onDecide={(approved) => void act(decideInlet(host, request, approved))}
        />
      ))}
      {leaving && (
        <Confirm
          title={`断开 ${leaving.name}？`}
          action="断开"
          danger
          onCancel={() => setLeaving(undefined)}
          onConfirm={() => {
            setLeaving(undefined);
            void act(disconnectInlet(store, bot.id, leaving));
          }}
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
            setTimeout(() => void reload(), reloading ? 20_000 : 2000);
          }}
        />
      )}
    </Section>
  );
}

interface RequestRowProps {
  request: InletRequest;
  member: boolean;
  onDecide(approved: boolean): void;
}

/** Somebody wants to write to the Bot. */
const RequestRow = ({ request: { name, sender, channel }, member, onDecide }: RequestRowProps) => (
  <div className={styles.row} data-ask>
    <span className={styles.words}>
      {oneLine(name || sender)} 想在 {inletKinds.find(({ id }) => id === channel)?.name ?? channel} 上私信它
      {/* Anybody can take any name there. */}
      {name && <span>{oneLine(sender)}</span>}
    </span>
    {!member && (
      <>
        <Button size={28} tone="main" onClick={() => onDecide(true)}>
          批准
        </Button>
        <Button size={28} onClick={() => onDecide(false)}>
          忽略
        </Button>
      </>
    )}
  </div>
);
