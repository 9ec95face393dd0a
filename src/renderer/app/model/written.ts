import { withoutHidden } from "../../../shared/read.ts";
import type { BotLine, ChatLine, UserLine } from "./lines.ts";
import { readable } from "./text.ts";

/** What can be chosen, forwarded, found and answered. */
export type Message = UserLine | BotLine;

export const isMessage = (line: ChatLine): line is Message => line.role === "user" || line.role === "bot";

/** What was written, or else the names of the files that came. */
export const writtenIn = ({ text, files }: Message): string => withoutHidden(text) || files.join("、");

/** A message as people paste it elsewhere. */
export const shownIn = (line: Message): string =>
  line.role === "bot" && line.text ? readable(withoutHidden(line.text)) : writtenIn(line);
