import type { ReactNode } from "react";
import { useNamed } from "../kit/acting.ts";
import { useChosen } from "../kit/chosen.ts";
import { Choice, Row, Switch } from "../kit/Settings.tsx";
import { Problem } from "./Problem.tsx";

interface ChosenProps<T> {
  title: string;
  /** Its name for a screen reader, where the title says too little. */
  label?: string;
  note?: ReactNode;
  /** Something is wrong with what is chosen. */
  tone?: "warning";
  value: T;
  disabled?: boolean;
  /** Ends once the choice is kept. */
  onChange(value: T): Promise<unknown>;
}

function useRow<T>({ title, label = title, note, tone, value, onChange }: ChosenProps<T>) {
  const { shown, problem, choose } = useChosen(useNamed(label), value, onChange, `「${label}」没改成`);
  const row = {
    title,
    note: problem ? <Problem>{problem}</Problem> : note,
    tone: problem ? ("warning" as const) : tone,
  };
  return { row, shown, choose };
}

/** Something that is on or off. What could not be kept springs back, and says why. */
export function SwitchRow({ color, ...props }: ChosenProps<boolean> & { color?: string }) {
  const { row, shown, choose } = useRow(props);
  return (
    <Row {...row}>
      <Switch
        label={props.label ?? props.title}
        checked={shown}
        disabled={props.disabled}
        color={color}
        onChange={choose}
      />
    </Row>
  );
}

/** The same for one of several. */
export function ChoiceRow({
  options,
  ...props
}: ChosenProps<string> & { options: { value: string; label: string }[] }) {
  const { row, shown, choose } = useRow(props);
  return (
    <Row {...row}>
      <Choice
        label={props.label ?? props.title}
        value={shown}
        options={options}
        disabled={props.disabled}
        onChange={choose}
      />
    </Row>
  );
}
