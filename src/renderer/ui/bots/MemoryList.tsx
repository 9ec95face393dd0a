import { type MemoryItem, readMemory } from "../../../shared/methods/bots.ts";
import { many, record } from "../../../shared/read.ts";
import { useOps } from "../../app/store/store.ts";
import { staleText, useRemote } from "../../app/surroundings/remote.ts";
import { useActing } from "../kit/acting.ts";
import { SkeletonRows } from "../kit/Skeleton.tsx";
import { MemoryRow } from "./MemoryRow.tsx";
import styles from "./Panel.module.css";
import { Problem, Section } from "./Section.tsx";

const groups = [
  { title: "关于你", kinds: ["shared", "user"], empty: "还没记下关于你的事。" },
  { title: "它记下的", kinds: ["memory"], empty: "还没有。" },
  { title: "参考资料", kinds: ["reference"], empty: "说「保留这个链接作为参考」就会存在这里。" },
];

const readItems = (answer: unknown): MemoryItem[] => many(readMemory)(record(answer).items);

/** What a Bot remembers, and a way to make it forget. */
export function MemoryList({ id }: { id: string }) {
  const { host } = useOps();
  const list = async () => readItems(await host.call("halvex.memory.list", { agentId: id }));
  const { data, error, update, reload } = useRemote(`memory:${id}`, list);
  const { busy, problem: failed, act } = useActing();
  const unread = /unknown method|not found/i.test(error) ? "Bot 引擎更新之后才看得到记忆" : error;

  const forget = (item: MemoryItem) =>
    act(
      item.id,
      async () => readItems(await host.call("halvex.memory.forget", { agentId: id, id: item.id })),
      (left) => update(() => left),
    ).finally(reload);

  if (!data)
    return unread ? (
      <p className={styles.alone}>{unread}</p>
    ) : (
      <Section title="关于你">
        <SkeletonRows count={3} icon={false} />
      </Section>
    );
  return (
    <>
      <Problem text={failed || staleText(unread)} />
      {groups.map(({ title, kinds, empty }) => {
        const items = data.filter(({ kind }) => kinds.includes(kind));
        return (
          <Section key={title} title={title}>
            {items.length === 0 && <p className={styles.note}>{empty}</p>}
            {items.map((item) => (
              <MemoryRow
                key={`${id} ${item.id}`}
                item={item}
                busy={busy !== ""}
                onForget={() => void forget(item)}
              />
            ))}
          </Section>
        );
      })}
    </>
  );
}
