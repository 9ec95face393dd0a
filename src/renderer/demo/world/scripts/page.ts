/*
 * Plays the publishing of a page: the announcement with its tool call, the change to the realm's
 * pages, the card that shows the page, and a closing word. Whether it is a new page or a second
 * edition is settled when the reply begins, together with the ids and the title, so the later
 * steps agree with one another. The list of pages itself changes only at 4200 ms.
 */
import { textPart, toolCall, toolResult } from "../message.ts";
import { type Script, said } from "../runs.ts";

/** Publishes a web page, or the Bot's latest one again at the same address. */
export const publishPage =
  (text: string): Script =>
  (reply) => {
    const { realm, session } = reply;
    const now = realm.clock.now();
    const again = text.includes("改一下网页");
    // New pages are put at the front of the list below, so the first match is the one this script
    // added last for the Bot.
    const former = realm.pages.find(({ bot }) => bot === session.agentId);
    // A new id takes the last eight digits of the time: 1700000012345 gives
    // "demopagelive00012345". A change with no former page falls back on a fixed id.
    const page = again ? (former?.id ?? "demopage0000000000ab") : `demopagelive${String(now).slice(-8)}`;
    const title = again ? (former?.title ?? "网页") : "本周值班表";
    const opening = again ? "我改一下再发一次，地址不变。" : "我把值班表做成网页发布出来。";
    const call = `pg${now}`;

    reply.at(600, () => {
      const args = { action: "publish", path: "pages/duty", title, ...(again && { id: page }) };
      reply.write(said([textPart(opening), toolCall(call, "ui__page", args)]));
      reply.toolStart(call, "ui__page", { action: "publish", title });
    });

    reply.at(4200, () => {
      const updatedAt = realm.clock.now();
      // A change keeps the page's place, id and createdAt and moves only updatedAt; if no page has
      // the id, the list keeps its content. Both ways set a new array and leave the old one as it
      // was.
      realm.pages = again
        ? realm.pages.map((one) => (one.id === page ? { ...one, updatedAt } : one))
        : [
            {
              id: page,
              bot: session.agentId,
              title,
              createdAt: updatedAt,
              updatedAt,
              sample: "schedule",
              shared: false,
              bytes: 3000,
            },
            ...realm.pages,
          ];
      reply.write(toolResult(call, { id: page, title, updated: again, shared: false }));
      reply.toolEnd(call, "ui__page");
    });

    reply.at(4600, () => {
      const note = again ? "改好了，地址没变。" : "按人和日期排成一张表，今天那一列高亮。";
      const id = `pc${now}`;
      reply.write(
        said([toolCall(id, "ui__card", { kind: "page", page, title, note })]),
        toolResult(id, { shown: true, kind: "page", placement: "answer" }),
      );
    });

    reply.at(5200, () =>
      reply.write(said(again ? "改好了。" : "发布好了，只有你能打开，要给别人看就在卡片上点「分享」。")),
    );
    // Has the same time as the closing words and must be added after them, or the run would end
    // and drop that step.
    reply.end(5200);
  };
