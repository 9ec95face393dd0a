/*
 * Connects one chat's lines, its hidden ids and whether earlier ones exist to the shared find bar.
 * A match picked there is shown through the view's list, if there is one; closing clears `finding`
 * on the view.
 */
import { useStore } from "../../../app/store/store.ts";
import { FindBar } from "../../message/FindBar.tsx";
import { useView } from "../view.ts";

/** Looks for words in the chat. */
export function Find({ asked }: { asked: object }) {
  const view = useView();
  const { chat } = view;
  const [{ lines = [], hidden, more }] = useStore(({ lines, hiddenLines }, store) => ({
    lines: lines[chat],
    hidden: hiddenLines[chat],
    more: store.hasEarlier(chat),
  }));
  return (
    <FindBar
      asked={asked}
      label="在聊天中查找"
      lines={lines}
      hidden={hidden}
      more={more}
      onShow={(line, part) => view.list?.show(line, { smooth: true, quiet: true, part })}
      onClose={() => view.set({ finding: undefined })}
    />
  );
}
