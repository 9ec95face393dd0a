import { type ComponentProps, useLayoutEffect, useRef } from "react";
import type { Acting } from "./acting.ts";
import { chooseHidden, toNextEmpty } from "./Field.tsx";

interface FormProps extends Omit<ComponentProps<"form">, "onSubmit"> {
  /** What sends it. While that runs, nothing in it is unsaved. */
  acting: Pick<Acting, "busy" | "problem">;
  /** Its button was pressed, or Enter in the last field. */
  onSubmit(): void;
}

/** Fields that are filled in and sent together. */
export function Form({ acting: { busy, problem }, onSubmit, ...rest }: FormProps) {
  const sent = useRef<HTMLFormElement>(undefined);
  useLayoutEffect(() => {
    if (problem && sent.current) chooseHidden(sent.current);
  }, [problem]);
  return (
    <form
      data-sent={busy || undefined}
      onKeyDown={toNextEmpty}
      onSubmit={(event) => {
        event.preventDefault();
        sent.current = event.currentTarget;
        onSubmit();
      }}
      {...rest}
    />
  );
}
