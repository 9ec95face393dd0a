import type { MouseEvent } from "react";
import { shownIn } from "../../../app/model/written.ts";
import { useActing } from "../../kit/acting.ts";
import { Button } from "../../kit/Button.tsx";
import { hideLines, othersOf } from "../actions.ts";
import { authorOf, chatName, markdownOf, messagesIn } from "../message-text.ts";
import { useView } from "../view.ts";
import styles from "./SelectionBar.module.css";

/** What can be done with the chosen messages, in place of the composer. */
export function SelectionBar({ selection }: { selection: readonly string[] }) {
  const view = useView();
  const { store, set } = view;
  const { problem, act } = useActing();
  const count = selection.length;
  const none = count === 0;
  const leave = () => set({ selection: undefined });

  const copy = async () => {
    const texts = messagesIn(view, selection).map((line) => `${authorOf(view, line)}：${shownIn(line)}`);
    await navigator.clipboard.writeText(texts.join("\n\n"));
  };
  const save = async () => {
    const text = markdownOf(view, messagesIn(view, selection));
    return store.host.saveText(`${chatName(view)}-${count}条.md`, text);
  };
  const askWhere = ({ currentTarget }: MouseEvent) => {
    const { left, width, top } = currentTarget.getBoundingClientRect();
    set({ over: { kind: "forward", at: { x: left + width / 2, y: top - 4 }, ids: selection, above: true } });
  };
  const hide = () => {
    hideLines(view, selection);
    leave();
  };
  return (
    <div className={styles.bar} role="toolbar" aria-label="选中的消息" data-choosing>
      <span role="status">{problem || (none ? "点消息选择" : `已选 ${count} 条`)}</span>
      <Button size={28} disabled={none} onClick={() => act("copy", copy, leave, "没复制成")}>
        复制
      </Button>
      <Button size={28} disabled={none || othersOf(view).length === 0} onClick={askWhere}>
        转给…
      </Button>
      <Button
        size={28}
        disabled={none}
        onClick={() => act("save", save, (outcome) => outcome === "saved" && leave(), "没导出成")}
      >
        导出
      </Button>
      <Button size={28} disabled={none} className={styles.danger} onClick={hide}>
        删除
      </Button>
      <Button size={28} tone="bare" onClick={leave}>
        取消
      </Button>
    </div>
  );
}
