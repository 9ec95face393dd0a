import type { ReactNode } from "react";
import { host } from "../../../../shared/site.ts";
import { Button } from "../../kit/Button.tsx";
import type { IconName } from "../../kit/Icon.tsx";
import { open } from "../../kit/outside.ts";
import type { CardPlace } from "../card-place.ts";
import { Actions, Head } from "../parts/Frame.tsx";
import { useSettled } from "../settled.ts";
import styles from "./parts.module.css";

interface ResultHeadProps {
  icon: IconName;
  title: string;
  note: string;
  /** It does not take place any more. */
  gone?: boolean;
}

export const ResultHead = ({ icon, title, note, gone }: ResultHeadProps) => (
  <Head
    mark={icon}
    title={
      <span className={styles.title} data-gone={gone || undefined} title={title}>
        {title}
      </span>
    }
    note={note}
  />
);

/** Leads to where the result is kept; nothing without an address. */
export const Leads = ({ url, children }: { url: string; children: ReactNode }) =>
  url !== "" && (
    <Button title={host(url)} onClick={() => open(url)}>
      {children}
    </Button>
  );

interface MoreProps {
  expanded: boolean;
  onToggle(): void;
  /** What it says while there is more. */
  children: ReactNode;
}

/** Shows the rest of a long list, or folds it again. */
export const More = ({ expanded, onToggle, children }: MoreProps) => (
  <button type="button" className={styles.more} aria-expanded={expanded} onClick={onToggle}>
    {expanded ? "收起" : children}
  </button>
);

interface ChipsProps extends Pick<CardPlace, "live" | "send"> {
  prompts: readonly string[];
}

/** Questions that people ask next; one of them is sent with a click. */
export function Chips({ prompts, live, send }: ChipsProps) {
  const settled = useSettled(live, prompts.join());
  return (
    <Actions>
      {prompts.map((prompt) => (
        <Button key={prompt} size={28} disabled={!live} early={!settled} onClick={() => send(prompt)}>
          {prompt}
        </Button>
      ))}
    </Actions>
  );
}

const falls = /^\s*[-\u2212]/;
const rises = /^\s*\+/;

/** The mark of a change's direction. */
export const arrow = (change: string): string => (falls.test(change) ? "▼ " : rises.test(change) ? "▲ " : "");
