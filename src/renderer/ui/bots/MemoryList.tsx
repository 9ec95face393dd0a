import { type MemoryItem, readMemory } from "../../../shared/methods/bots.ts";
import { many, record } from "../../../shared/read.ts";
import { unlessDone } from "../../app/see-through.ts";
import { useOps } from "../../app/store/store.ts";
import { staleText, useRemote } from "../../app/surroundings/remote.ts";
import { useActing } from "../kit/acting.ts";
import { IconButton } from "../kit/Button.tsx";
import { useMember } from "../kit/page.ts";
import { SkeletonRows } from "../kit/Skeleton.tsx";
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
  const member = useMember();
  const { host } = useOps();
  const list = async () => readItems(await host.call("halvex.memory.list", { agentId: id }));
  const { data, error, update } = useRemote(`memory:${id}`, list);
  const { busy, problem: failed, act } = useActing();
  const unread = /unknown method|not found/i.test(error) ? "Bot 引擎更新之后才看得到记忆" : error;

  const forget = (item: MemoryItem) =>
    act(item.id, async () => {
      const left = await unlessDone(
        async () => readItems(await host.call("halvex.memory.forget", { agentId: id, id: item.id })),
        async () => !(await list()).some((one) => one.id === item.id),
      );
      update((now) => left ?? now?.filter((one) => one.id !== item.id) ?? []);
    });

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
            {items.map((item) => {
              const reference = item.kind === "reference";
              const below =
                item.kind === "shared"
                  ? "所有 Bot 都知道"
                  : reference && [item.about, item.saved].filter(Boolean).join(" · ");
              return (
                <div key={item.id} className={styles.row} aria-busy={busy === item.id}>
                  <span className={styles.words}>
                    <span className={styles.whole}>{item.text}</span>
                    {below && <span>{below}</span>}
                  </span>
                  {!member && (
                    <IconButton
                      className={styles.shy}
                      name="close"
                      size={24}
                      iconSize={13}
                      aria-description={reference ? undefined : item.text}
                      label={reference ? `删掉参考资料 ${item.text}` : "忘掉这条"}
                      hint={reference ? "删掉这份参考资料" : "忘掉这条"}
                      disabled={busy !== ""}
                      onClick={() => void forget(item)}
                    />
                  )}
                </div>
              );
            })}
          </Section>
        );
      })}
    </>
  );
}
