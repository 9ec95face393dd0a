import { createContext, type ReactNode, use } from "react";
import { useMember } from "./page.ts";

const Barred = createContext(false);

/** Whether what stands here is the owner's, and a guest looks at it. */
export const useBarred = (): boolean => use(Barred);

/**
 * Around what only the owner of the Bots may do: a guest sees all of it and changes nothing. What merely leads on stands
 * outside.
 */
export function Owners({ children }: { children: ReactNode }) {
  const guest = useMember();
  return (
    <fieldset disabled={guest} style={{ display: "contents" }}>
      <Barred value={guest}>{children}</Barred>
    </fieldset>
  );
}
