import { type ReactNode, useState } from "react";
import { Confirm } from "./Confirm.tsx";

/** Closes a dialog, but asks first when something was written in it; the question goes into the dialog. */
export function useUnsaved(written: boolean, onClose: () => void): [close: () => void, question: ReactNode] {
  const [asking, setAsking] = useState(false);
  const question = asking && (
    <Confirm title="就这样关掉？" action="关掉" danger onConfirm={onClose} onCancel={() => setAsking(false)}>
      刚才写的会丢掉。
    </Confirm>
  );
  return [() => (written ? setAsking(true) : onClose()), question];
}
