/*
 * Draws the two editing pages of a Bot's profile, one for name and job and one for the face.
 * Neither keeps state or saves: both read from and write to the edits object they are given, whose
 * owner decides when to save or drop it.
 */
import { LookEditor } from "../../../src/renderer/ui/bots/LookEditor.tsx";
import { Avatar } from "../../../src/renderer/ui/kit/Avatar.tsx";
import { Field, TextArea } from "../../../src/renderer/ui/kit/Field.tsx";
import { Icon } from "../../../src/renderer/ui/kit/Icon.tsx";
import { Group } from "../../../src/renderer/ui/kit/Settings.tsx";
import { LinkRow } from "../kit/LinkRow.tsx";
import { Problem } from "../kit/Problem.tsx";
import type { Edits } from "./edits.ts";
import styles from "./Profile.module.css";

/** A Bot's name, face and job, to be written anew. */
export function BotEdit({ edits, onAvatar }: { edits: Edits; onAvatar(): void }) {
  // While edits.job is undefined the box is empty and read-only, so nothing can be typed over a
  // job that is not there yet. An empty string is a job like any other and can be edited.
  return (
    <div className={styles.groups}>
      <div className={styles.top}>
        <button type="button" className={styles.face} aria-label="换头像" onClick={onAvatar}>
          <Avatar look={edits.look} size={120} />
          <i>
            <Icon name="pencil" size={15} />
          </i>
        </button>
      </div>
      <label className={styles.label}>
        名称
        <Field maxLength={40} value={edits.name} onChange={({ target }) => edits.setName(target.value)} />
      </label>
      <Group title="外观">
        <LinkRow icon="smile" title="头像" onClick={onAvatar} />
      </Group>
      <div className={styles.label}>
        它负责什么
        <TextArea
          aria-label="它负责什么"
          rows={4}
          readOnly={edits.job === undefined}
          placeholder="比如：帮我管日程，每天早上告诉我今天要做什么"
          value={edits.job ?? ""}
          onChange={({ target }) => edits.setJob(target.value)}
        />
      </div>
      <Problem text={edits.problem} />
    </div>
  );
}

interface BotLookProps {
  id: string;
  primary: boolean;
  edits: Edits;
}

/** Its face alone. */
export function BotLook({ id, primary, edits }: BotLookProps) {
  // The picture above the editor is drawn from the same edits that the editor writes to, so a
  // choice shows before it is saved.
  return (
    <>
      <div className={styles.top}>
        <Avatar look={edits.look} size={120} />
        <LookEditor id={id} look={edits.look} primary={primary} onLook={edits.setLook} />
      </div>
      <Problem text={edits.problem} />
    </>
  );
}
