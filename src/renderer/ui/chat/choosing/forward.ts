import { handOver } from "../../../app/surroundings/handing.ts";
import type { PageAccess } from "../../kit/page.ts";
import { authorOf, chatName, messagesIn, shownIn } from "../message-text.ts";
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
  view.set({ selection: undefined });
  store.forward(target, blocks);
  if (solo) {
    view.openChat(target);
    handOver(target, await coming);
    return;
  }
  const pictures = await coming;
  if (pictures.length > 0) store.seed(target, pictures);
}
