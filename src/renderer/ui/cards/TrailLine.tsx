import type { ReactNode } from "react";
import type { TrailEntry } from "../../../shared/records.ts";

/** One thing that was allowed or refused, between the lines of a chat. */
export const TrailLine = ({ title }: Pick<TrailEntry, "outcome" | "title">): ReactNode => <p>{title}</p>;
