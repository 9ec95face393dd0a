import type { ReactNode } from "react";

/** An open thread, beside the chat. */
export const ThreadPane = (_: { threadKey: string }): ReactNode => <aside />;
