import { string } from "../../../shared/read.ts";
import type { ConnectorAccount } from "../../app/connectors.ts";
import { Button } from "../kit/Button.tsx";
import { Field } from "../kit/Field.tsx";
import { Row } from "../kit/Settings.tsx";
import { useWords } from "../kit/words.ts";
import styles from "./Detail.module.css";

interface AccountNameProps {
  account: ConnectorAccount;
  busy: boolean;
  /** `kept` runs once it has that name. */
  onSave(name: string, kept: () => void): void;
  onCancel(): void;
}

/** The row of an account while the person names it. */
export function AccountName({ account, busy, onSave, onCancel }: AccountNameProps) {
  const [name, setName, forget] = useWords(`account ${account.id}`, account.label, string);
  const save = () => onSave(name, forget);
  return (
    <Row
      title={
        <Field
          autoFocus
          className={styles.wide}
          aria-label="账号的名字"
          maxLength={40}
          value={name}
          placeholder={account.account || "起个名字，比如「工作」"}
          onChange={({ target }) => setName(target.value)}
          onEnter={save}
          onEscape={() => {
            forget();
            onCancel();
          }}
        />
      }
    >
      <Button size={28} disabled={busy} onClick={save}>
        存
      </Button>
    </Row>
  );
}
