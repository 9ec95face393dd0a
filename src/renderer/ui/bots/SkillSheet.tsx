import { useRef, useState } from "react";
import type { SkillFile, SkillKind } from "../../../shared/methods/bots.ts";
import { equal } from "../../app/model/same.ts";
import { readSkill } from "../../app/skills.ts";
import { useOps } from "../../app/store/store.ts";
import { useActing } from "../kit/acting.ts";
import { Button } from "../kit/Button.tsx";
import { Confirm } from "../kit/Confirm.tsx";
import { useMember } from "../kit/page.ts";
import { CloseButton, Sheet, SheetFrame } from "../kit/Sheet.tsx";
import { useWords } from "../kit/words.ts";
import { Markdown } from "../message/Markdown.tsx";
import { draftFrom, type SkillDraft, SkillFields } from "./SkillFields.tsx";
import styles from "./SkillSheet.module.css";
import { joinSkill, NAME, splitSkill, template } from "./skill-file.ts";
import { archiveSkill, saveSkill } from "./skill-saving.ts";

interface SkillSheetProps {
  /** The Bot. */
  id: string;
  /** A new one otherwise. */
  opened?: SkillFile;
  onClose(): void;
  onSaved(): void;
}

const origins: Record<SkillKind, string> = {
  platform: "平台自带，每个 Bot 都有",
  workspace: "放在它的工作区里",
  learned: "它学会的",
};

const unnamed = "写一个新技能";

/** Shows a skill, and lets the person write it. */
export const SkillSheet = (props: SkillSheetProps) => (
  <Sheet label={props.opened ? `技能 ${props.opened.name}` : unnamed} onClose={props.onClose}>
    <Skill {...props} />
  </Sheet>
);

function Skill({ id, opened: first, onClose, onSaved }: SkillSheetProps) {
  const { host } = useOps();
  const member = useMember();
  const [opened, setOpened] = useState(first);
  const parts = splitSkill(opened?.content ?? "");
  const before: SkillDraft = {
    name: opened?.name ?? "",
    description: parts.description,
    body: opened ? parts.body : template,
    ...(opened && { base: opened.hash }),
  };
  // Longer work than anybody does twice: it is there until it is saved or thrown away.
  const [draft, setDraft, forget] = useWords(`skill ${id} ${first?.name}`, before, draftFrom);
  const latest = useRef(draft);
  latest.current = draft;
  /** What is being saved is not lost with the sheet. */
  const onWay = useRef<SkillDraft>(undefined);
  const { name, description, body } = draft;
  const { busy, problem, act, tell } = useActing();
  const [leaving, setLeaving] = useState(false);
  const changed = name !== before.name || description !== before.description || body !== before.body;
  const [editing, setEditing] = useState(!opened || changed);
  const overtaken = editing && changed && draft.base !== before.base;

  const save = () => {
    const content = joinSkill(name, parts.meta, description.trim(), body);
    const keep = async () => {
      onWay.current = draft;
      try {
        await saveSkill(host, id, name, content, opened);
      } catch (error) {
        const now = opened && (await readSkill(host, id, opened).catch(() => undefined));
        if (!now || now.hash === opened.hash) throw error;
        setOpened(now);
        throw new Error("它刚刚在别处改过了");
      } finally {
        onWay.current = undefined;
      }
      onSaved();
      const more = !equal(latest.current, draft);
      forget(draft);
      return more ? readSkill(host, id, { name, kind: "learned" }) : undefined;
    };
    const goOn = (saved?: SkillFile) => {
      if (!saved) return onClose();
      // Whoever has written on meanwhile goes on from what is saved now.
      setOpened(saved);
      setDraft((now) => ({ ...now, name, base: saved.hash }));
    };
    return act("save", keep, goOn, `技能「${name}」没存成，写的还留着`);
  };
  const archive = async () => {
    await act("archive", () => archiveSkill(host, id, name).then(onSaved), onClose);
    setLeaving(false);
  };

  const title = opened?.name ?? unnamed;
  const whole = NAME.test(name) && description.trim() !== "" && body.trim() !== "";
  const reset = () => {
    forget();
    tell();
    setEditing(false);
  };

  return (
    <>
      <SheetFrame
        width={620}
        className={styles.sheet}
        data-unsaved={(editing && changed && draft !== onWay.current) || undefined}
      >
        <header>
          <div>
            <h1>{title}</h1>
            {opened && <p>{origins[opened.kind]}</p>}
          </div>
          <CloseButton />
        </header>
        <div className={styles.content}>
          {editing ? (
            <SkillFields
              draft={draft}
              named={opened !== undefined}
              onChange={(change) => setDraft((now) => ({ ...now, ...change }))}
            />
          ) : (
            <>
              {parts.description && <p className={styles.when}>{parts.description}</p>}
              <Markdown text={parts.body} />
            </>
          )}
          {problem && (
            <p className={styles.problem} role="alert">
              {/unknown method/i.test(problem) ? "Bot 引擎更新之后才能在这里改技能" : problem}
            </p>
          )}
          {overtaken && (
            <details>
              <summary>你写的时候，它在别处改过了。再点「保存」会换成你写的；点这里看现在的样子</summary>
              <Markdown text={parts.body} />
            </details>
          )}
        </div>
        <footer>
          {editing ? (
            <>
              <span>{opened?.kind === "learned" && "改之前的版本会留在历史里"}</span>
              {opened ? (
                <Button disabled={busy !== ""} onClick={reset}>
                  取消
                </Button>
              ) : (
                <CloseButton>取消</CloseButton>
              )}
              <Button tone="main" disabled={!whole || busy !== ""} onClick={() => void save()}>
                {busy === "save" ? "正在保存…" : opened ? "保存" : "存成技能"}
              </Button>
            </>
          ) : (
            <>
              <span />
              {opened?.kind === "learned" && !member && (
                <Button tone="danger" disabled={busy !== ""} onClick={() => setLeaving(true)}>
                  收起
                </Button>
              )}
              <Button onClick={() => void host.copy(opened?.content ?? "")}>拷贝内容</Button>
              {opened?.editable && !member && (
                <Button tone="main" onClick={() => setEditing(true)}>
                  编辑
                </Button>
              )}
            </>
          )}
        </footer>
      </SheetFrame>
      {leaving && (
        <Confirm
          title={`收起「${name}」？`}
          action="收起"
          danger
          busy={busy !== ""}
          onConfirm={() => void archive()}
          onCancel={() => setLeaving(false)}
        >
          收起后它不会再用这个技能。之后可以让它恢复，历史版本都还在。
        </Confirm>
      )}
    </>
  );
}
