import type { CSSProperties } from "react";
import { type Look, toneOf } from "../../app/model/looks.ts";

/** The colours of the person's bubbles in a Bot's chat, for an element around the lines. */
export const toneStyle = (look: Look): CSSProperties => ({ "--tone": toneOf(look) }) as CSSProperties;
