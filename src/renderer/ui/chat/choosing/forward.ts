import { type Message, shownIn } from "../../../app/model/written.ts";
import { handOver } from "../../../app/surroundings/handing.ts";
import type { PageAccess } from "../../kit/page.ts";
import { assetsOf } from "../../message/access.ts";
import { attachmentsOf } from "../../message/visuals.ts";
import { authorOf, chatName, messagesIn } from "../message-text.ts";
import { picturesOf } from "../pictures.ts";
import type { View } from "../view.ts";

/** Takes the person to another Bot, with these messages quoted in its draft and their pictures beside it. */
export async function forward(
  view: View,
  page: PageAccess,
  target: string,
  ids: readonly string[],
): Promise<void> {
  const { store, solo } = view;
  const lines = messagesIn(view, ids);
  const name = chatName(view);
  const blocks = lines.map((line) => {
    const author = authorOf(view, line);
    const from =
      line.role === "user"
        ? `我（对「${name}」说）`
        : author === name
          ? name
          : `${author}（在「${name}」里）`;
    return { from, text: shownIn(line) };
  });
  const coming = picturesOf(view, page, lines);
  const left = lines.flatMap((line) => othersIn(line));
  view.set({ selection: undefined });
  store.forward(target, blocks);
  if (solo) view.openChat(target);
  const { found, missing } = await coming;
  const behind = [left.length > 0 && named(left), missing > 0 && `${missing} 张图片`]
    .filter(Boolean)
    .join("和");
  if (solo) {
    if (behind) view.set({ problem: `${behind}没有一起转过去。` });
    handOver(target, found);
    return;
  }
  store.addToDraft(target, "", found);
  if (behind) store.fault(target, `${behind}没有一起转过来，要的话请在这里重新添加。`);
}

/** What a message brought beside its pictures. */
const othersIn = (line: Message): string[] =>
  line.role === "bot"
    ? assetsOf(line).flatMap(({ image, name }) => (image ? [] : name))
    : attachmentsOf(line.files).flatMap(({ image, name }) => (image ? [] : name));

const named = (names: readonly string[]): string =>
  names.length > 3 ? `${names.length} 个文件` : names.map((name) => `「${name}」`).join("");
