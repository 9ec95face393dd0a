import type { Script } from "../runs.ts";
import type { Session } from "../sessions.ts";
import { echo } from "./echo.ts";

/** The first script whose words occur in what the person wrote. */
export function scriptFor(_session: Session, text: string): Script {
  return echo(text);
}
