import { record, worded } from "../../../shared/read.ts";
import { Field, TextArea } from "../kit/Field.tsx";
import styles from "./SkillSheet.module.css";
import { NAME } from "./skill-file.ts";

export interface SkillDraft {
  name: string;
  description: string;
  body: string;
  /** Of the version in place of which it is written. */
  base?: string;
}

export function draftFrom(raw: unknown): SkillDraft {
  const { name, description, body, base } = record(raw);
  return {
    name: worded(name),
    description: worded(description),
    body: worded(body),
    ...(base !== undefined && { base: worded(base) }),
  };
}

interface SkillFieldsProps {
  draft: SkillDraft;
  /** A skill that is there keeps its name. */
  named: boolean;
  onChange(change: Partial<SkillDraft>): void;
}

/** Where a skill is written. */
export const SkillFields = ({ draft: { name, description, body }, named, onChange }: SkillFieldsProps) => (
  <>
    {!named && (
      <label>
        名字（小写英文、数字和 -）
        <Field
          autoFocus
          value={name}
          placeholder="比如 weekly-report"
          onChange={({ target }) => onChange({ name: target.value.trim().toLowerCase() })}
        />
        {name && !NAME.test(name) && (
          <span className={styles.problem}>只能用小写英文字母、数字和 -，开头是字母或数字</span>
        )}
      </label>
    )}
    <label>
      什么时候用（必填，Bot 靠这句话决定用不用它）
      <TextArea
        value={description}
        placeholder="比如：用户要写周报时用：按我的格式汇总这周的任务板"
        onChange={({ target }) => onChange({ description: target.value })}
      />
    </label>
    <label>
      它照着做的步骤（Markdown）
      <TextArea
        className={styles.steps}
        value={body}
        onChange={({ target }) => onChange({ body: target.value })}
      />
    </label>
  </>
);
