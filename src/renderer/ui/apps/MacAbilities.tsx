import type { channelInfo } from "../../../shared/local.ts";
import type { LocalSettings } from "../../../shared/records.ts";
import { MacIcon } from "../kit/MacIcon.tsx";
import styles from "./Apps.module.css";
import { Section, State, Words } from "./Listed.tsx";

export const isOn = (local: LocalSettings | undefined, id: string): boolean => local?.channels[id] !== false;

interface MacAbilitiesProps {
  abilities: readonly (typeof channelInfo)[number][];
  local?: LocalSettings;
  /** Leads to those that aren't shown. */
  onAll?(): void;
  onSwitch(id: string, on: boolean): void;
}

/** What Bots can use of this Mac, to switch on and off. */
export const MacAbilities = ({ abilities, local, onAll, onSwitch }: MacAbilitiesProps) => (
  <Section title="这台 Mac" onAll={onAll}>
    {abilities.map(({ id, name, note }) => {
      const on = isOn(local, id);
      return (
        <button
          key={id}
          type="button"
          className={styles.entry}
          title={on ? "点一下关掉" : undefined}
          aria-pressed={on}
          onClick={() => onSwitch(id, !on)}
        >
          <MacIcon id={id} size={40} />
          <Words name={name} note={note} />
          <State on={on}>{on ? "已连接" : "连接"}</State>
        </button>
      );
    })}
  </Section>
);
