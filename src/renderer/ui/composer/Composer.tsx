import type { Bot } from "../../app/store/state.ts";
import type { IconName } from "../kit/Icon.tsx";

export interface SlashCommand {
  /** What is typed after "/", in lower case. */
  name: string;
  label: string;
  icon: IconName;
  run(): void;
}

export interface ComposerProps {
  /** The chat that is written to: a Bot or a room. */
  bot: Bot;
  /** A reply is in progress there. */
  busy: boolean;
  /** The chat's own commands; none in a room. */
  commands?: readonly SlashCommand[];
  /** Out of sight, while something else stands in its place; what was typed and added stays. */
  hidden?: boolean;
}

/** Where the next message of a chat is written. It stays while the person goes from one chat to the next. */
export function Composer({ hidden }: ComposerProps) {
  return <div hidden={hidden} />;
}
