import type { ReactNode } from "react";

/** Names the routine that a message comes from. */
export const RoutineTag = (_: { bot: string; routine: string }): ReactNode => null;
