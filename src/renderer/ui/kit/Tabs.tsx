import type { KeyboardEvent } from "react";

interface TabsProps<T extends string | number> {
  className?: string;
  label: string;
  tabs: readonly { id: T; label: string }[];
  chosen: T;
  onChoose(id: T): void;
}

/** One of a few views; the arrow keys go from one to the next. */
export function Tabs<T extends string | number>({ className, label, tabs, chosen, onChoose }: TabsProps<T>) {
  const turn = (event: KeyboardEvent<HTMLDivElement>) => {
    const step = { ArrowRight: 1, ArrowLeft: -1 }[event.key];
    if (!step) return;
    event.preventDefault();
    const at = tabs.findIndex(({ id }) => id === chosen) + step;
    const next = (at + tabs.length) % tabs.length;
    onChoose(tabs[next]!.id);
    (event.currentTarget.children[next] as HTMLElement).focus();
  };
  return (
    <div className={className} role="tablist" aria-label={label} onKeyDown={turn}>
      {tabs.map((tab) => (
        <button
          key={tab.id}
          type="button"
          role="tab"
          aria-selected={tab.id === chosen}
          tabIndex={tab.id === chosen ? 0 : -1}
          onClick={() => onChoose(tab.id)}
        >
          {tab.label}
        </button>
      ))}
    </div>
  );
}
