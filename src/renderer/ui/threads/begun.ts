import { useState } from "react";
import { gatewayTable } from "../../app/page/gateway.ts";

const begun = gatewayTable<string>();

/** What the person began to write in a thread, or in one under a message; it is there when they come back. */
export function useBegun(place: string): [text: string, write: (text: string) => void] {
  const [text, setText] = useState(begun.get(place) ?? "");
  const write = (next: string) => {
    begun.set(place, next);
    setText(next);
  };
  return [text, write];
}

/** Puts the caret where the person stopped. */
export function goOn(field: HTMLTextAreaElement | null): void {
  field?.setSelectionRange(field.value.length, field.value.length);
}
