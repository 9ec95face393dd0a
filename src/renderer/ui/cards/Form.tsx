import { useId, useState } from "react";
import { flag, list, record, string } from "../../../shared/read.ts";
import { isFilled } from "../../app/model/answers.ts";
import {
  type Form,
  type FormField,
  type FormValues,
  formAnswer,
  formMissing,
  own,
} from "../../app/model/fences.ts";
import { Button } from "../kit/Button.tsx";
import { Field, TextArea, toNextEmpty, useWritten } from "../kit/Field.tsx";
import { Switch } from "../kit/Switch.tsx";
import { useWords } from "../kit/words.ts";
import styles from "./Form.module.css";
import { Actions, Frame, Note, Readers } from "./parts/Frame.tsx";
import { Option, Options, without } from "./parts/Options.tsx";
import { useSettled } from "./settled.ts";

export interface FormCardProps {
  form: Form;
  /** The person has said something since it came. */
  answered: boolean;
  /** What they said: the form as they sent it, if they did. */
  answer?: string;
  /** All members of a room read what is said there. */
  room: boolean;
  /** It may still be answered. */
  open: boolean;
  /** Answers false where it doesn't get through. */
  onSubmit(text: string): unknown;
}

const nothing: FormValues = { text: {}, picks: {}, flags: {} };

const entries = <T,>(raw: unknown, read: (value: unknown) => T): Record<string, T> =>
  Object.fromEntries(Object.entries(record(raw)).map(([id, value]) => [id, read(value)]));

const readValues = (raw: unknown): FormValues => {
  const { text, picks, flags } = record(raw);
  return {
    text: entries(text, string),
    picks: entries(picks, (labels) => list(labels).map(string)),
    flags: entries(flags, flag),
  };
};

/** A form that a Bot wrote; what the person fills in goes to it as one message. */
export function FormCard({ form, answered, answer, room, open, onSubmit }: FormCardProps) {
  const [values, setValues] = useWords("form", nothing, readValues);
  const [sent, setSent] = useState(false);
  // What was begun can still be sent, whatever was said in between.
  const begun = formAnswer(form, values) !== formAnswer(form, nothing);
  const over = sent || (answered && (!begun || isFilled(form, answer)));
  const live = open && !over;
  const complete = !formMissing(form, values);
  const settled = useSettled(live, form);
  const [written, writing] = useWritten();
  const ready = live && complete;
  const submit = async () => {
    if (!ready) return;
    setSent(true);
    if ((await onSubmit(formAnswer(form, values))) === false) setSent(false);
  };
  const submitByKey = () => {
    if (!ready) return;
    // What is typed next is for nobody who has sent the form.
    (document.activeElement as HTMLElement).blur();
    void submit();
  };
  return (
    <Frame
      label={form.title}
      className={styles.form}
      data-done={!live || undefined}
      onKeyDown={toNextEmpty}
      {...writing}
    >
      <div>
        <b>{form.title}</b>
        {form.note && <Note tone="quiet">{form.note}</Note>}
      </div>
      {form.fields.map((field) => (
        <FieldRow
          key={field.id}
          field={field}
          values={values}
          disabled={over || !(open || written)}
          onChange={setValues}
          onEnter={field === form.fields.at(-1) ? submitByKey : undefined}
        />
      ))}
      <Actions>
        {live ? (
          <>
            <Button tone="main" disabled={!complete} early={!settled} onClick={submit}>
              {form.submit}
            </Button>
            <Readers room={room} />
          </>
        ) : (
          <Note tone="quiet">{sent ? "已提交" : over ? "已经回过了" : "已经过去了"}</Note>
        )}
      </Actions>
    </Frame>
  );
}

interface FieldRowProps {
  field: FormField;
  values: FormValues;
  disabled: boolean;
  onChange(values: FormValues): void;
  /** Enter in its line of text. */
  onEnter?(): void;
}

function FieldRow({ field, values, disabled, onChange, onEnter }: FieldRowProps) {
  const { id, label, kind, optional } = field;
  const input = useId();
  const words = (
    <>
      {label}
      {optional && <small>（可不填）</small>}
    </>
  );
  if (kind === "confirm") {
    return (
      <div className={styles.confirm}>
        <span>{words}</span>
        <Switch
          label={label}
          checked={own(values.flags, id) === true}
          disabled={disabled}
          onChange={(on) => onChange({ ...values, flags: { ...values.flags, [id]: on } })}
        />
      </div>
    );
  }
  if (kind === "choice" || kind === "multi") {
    return (
      <div className={styles.field}>
        <span>{words}</span>
        <Picks field={field} values={values} disabled={disabled} onChange={onChange} />
      </div>
    );
  }
  const typed = {
    id: input,
    value: own(values.text, id) ?? "",
    placeholder: field.placeholder,
    readOnly: disabled,
    onChange: ({ target }: { target: { value: string } }) =>
      onChange({ ...values, text: { ...values.text, [id]: target.value } }),
  };
  return (
    <div className={styles.field}>
      <label htmlFor={input}>{words}</label>
      {kind === "longtext" ? <TextArea {...typed} /> : <Field {...typed} onEnter={onEnter} />}
    </div>
  );
}

/** One option of a few, or any number of them. */
function Picks({ field: { id, label, kind, options }, values, disabled, onChange }: FieldRowProps) {
  const group = useId();
  const picks = own(values.picks, id) ?? [];
  const one = kind === "choice";
  const choose = (option: string) =>
    onChange(
      one
        ? { ...values, text: { ...values.text, [id]: option } }
        : {
            ...values,
            picks: {
              ...values.picks,
              [id]: picks.includes(option) ? without(picks, option) : [...picks, option],
            },
          },
    );
  return (
    <Options label={label} className={styles.picks}>
      {options.map((option) => {
        const chosen = one ? own(values.text, id) === option : picks.includes(option);
        return (
          <Option
            key={option}
            className={styles.pick}
            group={one ? group : undefined}
            chosen={chosen}
            disabled={disabled}
            onChoose={() => choose(option)}
          >
            {option}
          </Option>
        );
      })}
    </Options>
  );
}
