/*
 * Keeps, for each named scene, the messages it adds to the chats, sorted by Bot id. A scene is a
 * function of `now`, so nothing is built until `sceneMessages` picks one. seed.ts then puts each
 * Bot's stretch into its usual chat by the time of the first message, so a stretch has to run from
 * old to new.
 */
import type { Message } from "../message.ts";
import { bot, card, fence, person } from "./build.ts";
import { day, minute, names, second } from "./names.ts";
import { board, done, permission, question, reviewForm } from "./notes.ts";

/**
 * Leaves the `description` key out when there is none, instead of setting it to undefined.
 */
const options = (...rows: [label: string, description?: string][]) =>
  rows.map(([label, description]) => (description ? { label, description } : { label }));

/** What each scene adds to the Bots' chats. */
const scenes: Record<string, (now: number) => Record<string, Message[]>> = {
  template: (now) => ({
    main: [
      bot(
        now - minute,
        `${names.analyst}分享了一个模板「晨报助手」，[装上试试](halvexbot://template?id=demo12345678)。`,
      ),
    ],
  }),

  form: (now) => ({
    main: [
      person(now - 2 * minute, "帮我约一次设计评审。"),
      bot(now - 100 * second, `先定几样：\n\n${fence("form", reviewForm)}`),
    ],
  }),

  // The board comes first; the turns after it pick up its tasks by tag, one finished, one asking,
  // one waiting for leave.
  sessions: (now) => ({
    main: [
      person(now - 60 * second, "列表"),
      bot(now - 58 * second, fence("sessions", board)),
      bot(now - 50 * second, fence("turn", done)),
      bot(now - 40 * second, fence("turn", question)),
      bot(now - 30 * second, fence("turn", permission)),
    ],
  }),

  // The cards of main and analyst stay open. The digest's is a day old and already answered, with
  // two labels joined by 、 since it allows several.
  ask: (now) => ({
    main: [
      person(now - 120 * second, "周会改个时间吧，这周四我不在。"),
      ...card(
        "ask-meeting",
        now - 100 * second,
        "看了大家的日历，有两个时间都空着。",
        {
          question: "周会改到哪天？",
          options: options(
            ["周三 16:00", "大家都空，会议室也有"],
            ["周五 10:00", "佐藤要线上参加"],
            ["这周不开了"],
          ),
        },
        "ui__ask",
      ),
    ],
    analyst: card(
      "ask-table",
      now - 300 * second,
      "",
      { question: "上季度的订单表要不要带上退货？", options: options(["带上"], ["不带"]) },
      "ui__ask",
    ),
    digest: [
      ...card(
        "ask-digest",
        now - day + 10 * minute,
        "以后每天早上八点发摘要。",
        {
          question: "摘要里放哪些内容？",
          multi: true,
          options: options(["行业新闻"], ["竞品价格", "只在有变化时写"], ["天气"], ["当天日程"]),
        },
        "ui__ask",
      ),
      person(now - day + 11 * minute, "行业新闻、竞品价格"),
      bot(now - day + 12 * minute, "好，明早开始按这两样发。"),
    ],
  }),
};

/**
 * The own-key check keeps names that every object inherits, such as "constructor", from being
 * taken for scenes. A name without a scene, such as "chat", gives an empty object.
 */
export const sceneMessages = (scene: string, now: number): Record<string, Message[]> =>
  (Object.hasOwn(scenes, scene) && scenes[scene]?.(now)) || {};
