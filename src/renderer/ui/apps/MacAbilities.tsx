import { channelInfo, localTools } from "../../../shared/local.ts";
import type { LocalSettings } from "../../../shared/records.ts";
import { useChosen } from "../kit/chosen.ts";
import { MacIcon } from "../kit/MacIcon.tsx";
import { macAbilities } from "../kit/mac.ts";
import styles from "./Apps.module.css";
import { Section, State, Words } from "./Listed.tsx";

type Ability = (typeof channelInfo)[number];

const isOn = (local: LocalSettings | undefined, id: string): boolean => local?.channels[id] !== false;

/** The Bots have no commands yet for the others. */
const isUsed = (id: string): boolean => localTools.some(({ category }) => category === id);

/** What Bots can use of this computer now. */
export const usable = (local?: LocalSettings): Ability[] =>
  macAbilities ? channelInfo.filter(({ id }) => isUsed(id) && isOn(local, id)) : [];

interface MacAbilitiesProps {
  abilities: readonly Ability[];
  local?: LocalSettings;
  /** Leads to those that aren't shown. */
  onAll?(): void;
  /** Ends once that is kept. */
  onSwitch(id: string, on: boolean): Promise<void>;
}

/** What Bots can use of this Mac, to switch on and off. */
export const MacAbilities = ({ abilities, local, onAll, onSwitch }: MacAbilitiesProps) => (
  <Section title="这台 Mac" onAll={onAll}>
    {abilities.map((ability) => (
      <Ability
        key={ability.id}
        ability={ability}
        known={isOn(local, ability.id)}
        onSwitch={(on) => onSwitch(ability.id, on)}
      />
    ))}
  </Section>
);

interface AbilityProps {
  ability: Ability;
  known: boolean;
  onSwitch(on: boolean): Promise<void>;
}

function Ability({ ability: { id, name, note }, known, onSwitch }: AbilityProps) {
  const used = isUsed(id);
  const { shown: on, problem, choose } = useChosen(`mac ${id}`, known, onSwitch, `「${name}」没改成`);
  return (
    <button
      type="button"
      className={styles.entry}
      title={on ? "点一下关掉" : undefined}
      aria-pressed={on}
      onClick={() => choose(!on)}
    >
      <MacIcon id={id} size={40} />
      <Words name={name} note={note} problem={problem} />
      <State on={on && used} off={!used}>
        {used ? (on ? "已连接" : "连接") : on ? "还用不上" : "关着"}
      </State>
    </button>
  );
}
