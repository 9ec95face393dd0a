import type { ReactNode } from "react";
import { intoView } from "../kit/into-view.ts";

/** Why something didn't work, told and brought into view as soon as it stands on the page. */
export const Problem = ({ children }: { children: ReactNode }) => (
  <span ref={intoView} role="alert">
    {children}
  </span>
);
