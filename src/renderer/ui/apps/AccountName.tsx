import { useState } from "react";
import type { ConnectorAccount } from "../../app/connectors.ts";
import { Button } from "../kit/Button.tsx";
import { Field } from "../kit/Field.tsx";
import { Row } from "../kit/Settings.tsx";
import styles from "./Detail.module.css";

interface AccountNameProps {
  account: ConnectorAccount;
  busy: boolean;
  onSave(name: string): void;
  onCancel(): void;
}

/** The row of an account while the person names it. */
export function AccountName({ account, busy, onSave, onCancel }: AccountNameProps) {
  const [name, setName] = useState(account.label);
  return (
    <Row
      title={
        <Field
          autoFocus
          data-unsaved={name !== account.label || undefined}
          className={styles.wide}
          aria-label="账号的名字"
          maxLength={40}
          value={name}
          placeholder={account.account || "起个名字，比如「工作」"}
          onChange={({ target }) => setName(target.value)}
          onEnter={() => onSave(name)}
          onEscape={onCancel}
        />
      }
    >
      <Button size={28} disabled={busy} onClick={() => onSave(name)}>
        存
      </Button>
    </Row>
  );
}
