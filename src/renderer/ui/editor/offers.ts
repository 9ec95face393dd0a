import { useId, useState } from "react";
import { composing } from "../kit/keyboard.ts";
import type { Option, OptionsProps } from "./Options.tsx";

interface Offering {
  label: string;
  options: readonly Option[];
  /** What is looked for: where that changes, the first stands chosen again. */
  among: string;
  onTake(index: number): void;
  /** The person wants none of them. */
  onRefuse(): void;
}

export interface Offers {
  /** The list that is open. */
  list?: OptionsProps;
  /** The id of its chosen row. */
  active?: string;
  /** Answers whether the key was for the list. */
  press(event: KeyboardEvent): boolean;
}

/** What is offered while one writes. What stands chosen stays that, also where the list changes; where it is gone, Enter takes nothing. */
export function useOffers({ label, options, among, onTake, onRefuse }: Offering): Offers {
  const id = useId();
  const [chosen, choose] = useState({ among: "", key: "" });
  const key = (chosen.among === among && chosen.key) || (options[0]?.key ?? "");
  if (chosen.among !== among || chosen.key !== key) choose({ among, key });
  const picked = options.findIndex((option) => option.key === key);
  const onPick = (index: number) => {
    if (index !== picked) choose({ among, key: options[index]!.key });
  };
  if (options.length === 0) return { press: () => false };
  return {
    list: { id, label, options, picked, onPick, onTake },
    active: picked < 0 ? undefined : `${id}${picked}`,
    press(event) {
      if (composing(event)) return false;
      if (event.key === "ArrowDown") onPick((picked + 1) % options.length);
      else if (event.key === "ArrowUp") onPick((picked > 0 ? picked : options.length) - 1);
      else if (event.key === "Escape") onRefuse();
      else if (event.key !== "Enter" && event.key !== "Tab") return false;
      else if (picked < 0) onPick(0);
      else onTake(picked);
      return true;
    },
  };
}
