import { useState } from "react";
import type { SkillFile, SkillKind } from "../../../shared/methods/bots.ts";
import { collect, readSkill, type SkillItem } from "../../app/skills.ts";
import { useOps } from "../../app/store/store.ts";
import { staleText, useRemote } from "../../app/surroundings/remote.ts";
import { useActing } from "../kit/acting.ts";
import { Field } from "../kit/Field.tsx";
import { Icon } from "../kit/Icon.tsx";
import { useMember } from "../kit/page.ts";
import { SkeletonRows } from "../kit/Skeleton.tsx";
import styles from "./Panel.module.css";
import { Problem, Section } from "./Section.tsx";
import { SkillSheet } from "./SkillSheet.tsx";

const few = 6;

interface SkillListProps {
  id: string;
  /** Begins a message to the Bot. */
  onAsk(text: string): void;
}

/** What a Bot can do: learnt, laid into its workspace, or brought along. */
export function SkillList({ id, onAsk }: SkillListProps) {
  const member = useMember();
  const { host } = useOps();
  const { data, error, reload } = useRemote(`skills:${id}`, async () => {
    const [status, workshop] = await Promise.all([
      host.call("skills.status", { agentId: id }),
      host.call("skills.workshop.list", { agentId: id }).catch(() => undefined),
    ]);
    return collect(status, workshop);
  });
  const [words, setWords] = useState("");
  const [all, setAll] = useState(false);
  const { problem, act } = useActing();
  const [opened, setOpened] = useState<SkillFile | "new">();

  const open = (skill: SkillItem) => act(skill.name, () => readSkill(host, id, skill), setOpened);

  if (!data)
    return error ? (
      <p className={styles.alone}>{error}</p>
    ) : (
      <Section title="技能">
        <SkeletonRows count={4} />
      </Section>
    );

  const query = words.trim().toLowerCase();
  const shown = data.filter(({ name, description }) =>
    `${name} ${description}`.toLowerCase().includes(query),
  );
  const of = (kind: SkillKind) => shown.filter((skill) => skill.kind === kind);
  const rows = (skills: SkillItem[]) =>
    skills.map((skill) => <SkillRow key={skill.name} skill={skill} onOpen={() => void open(skill)} />);
  const [learned, workspace, platform] = [of("learned"), of("workspace"), of("platform")];

  return (
    <>
      <Problem text={problem || staleText(error)} />
      {data.length > few && (
        <Field
          className={styles.search}
          value={words}
          placeholder="搜索技能"
          aria-label="搜索技能"
          onChange={({ target }) => setWords(target.value)}
        />
      )}
      <Section title="它学会的">
        {rows(learned)}
        {learned.length === 0 && (
          <p className={styles.note}>{query ? "没有找到。" : "还没学会什么。教它一件事，或者自己写一个。"}</p>
        )}
        {!member && !query && (
          <>
            <button type="button" className={styles.row} onClick={() => setOpened("new")}>
              <Icon name="plus" size={15} />
              写一个新技能
            </button>
            <button type="button" className={styles.row} onClick={() => onAsk("学会这件事，存成一个技能：")}>
              <Icon name="teach" size={15} />
              教它一件事
            </button>
          </>
        )}
      </Section>
      {workspace.length > 0 && <Section title="放在工作区的">{rows(workspace)}</Section>}
      {platform.length > 0 && (
        <Section title="平台自带">
          {all || query ? (
            rows(platform)
          ) : (
            <button type="button" className={styles.row} onClick={() => setAll(true)}>
              <span className={styles.words}>{platform.length} 个，每个 Bot 都有，改不了</span>
              <Icon name="down" size={13} />
            </button>
          )}
        </Section>
      )}
      {opened && (
        <SkillSheet
          id={id}
          opened={opened === "new" ? undefined : opened}
          onClose={() => setOpened(undefined)}
          onSaved={() => void reload()}
        />
      )}
    </>
  );
}

function SkillRow({ skill, onOpen }: { skill: SkillItem; onOpen(): void }) {
  const { name, description, kind, off, emoji, uses, lastUsed } = skill;
  const used = kind === "learned" && (uses !== undefined || lastUsed !== undefined);
  const date = lastUsed
    ? new Date(lastUsed).toLocaleDateString("zh-CN", { month: "numeric", day: "numeric" })
    : "";
  return (
    <button type="button" className={styles.row} onClick={onOpen}>
      {emoji ? <span aria-hidden="true">{emoji}</span> : <Icon name="teach" size={15} />}
      <span className={styles.words}>
        <b>
          {name}
          {off && <i className={styles.tag}>已关掉</i>}
        </b>
        <span className={styles.two}>{description}</span>
        {used && (
          <span>
            用过 {uses ?? 0} 次{date && ` · 最近 ${date}`}
          </span>
        )}
      </span>
    </button>
  );
}
