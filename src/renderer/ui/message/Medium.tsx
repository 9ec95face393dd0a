import type { HTMLAttributes } from "react";

interface MediumProps extends HTMLAttributes<HTMLElement> {
  name: string;
  /** What a press does. */
  label: string;
  onOpen?(): void;
}

/** A picture or video that opens; where nothing can show it larger, it is no button. */
export function Medium({ name, label, onOpen, ...rest }: MediumProps) {
  if (!onOpen) return <div role="img" aria-label={name} {...rest} />;
  return <button type="button" aria-label={label} data-media onClick={onOpen} {...rest} />;
}
