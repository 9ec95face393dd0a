import { flag, shape, string } from "../../../shared/read.ts";
import { wentUnheard } from "../../../shared/unheard.ts";
import { visible } from "../../../shared/visible.ts";
import { cardChoices } from "../../app/model/answers.ts";
import { toneOf } from "../../app/model/looks.ts";
import { equal } from "../../app/model/same.ts";
import type { Blueprint } from "../../app/model/template.ts";
import { changedMeanwhile } from "../../app/pending-changes.ts";
import { useRemote } from "../../app/surroundings/remote.ts";
import { Avatar } from "../kit/Avatar.tsx";
import { useActing } from "../kit/acting.ts";
import { Button } from "../kit/Button.tsx";
import { open } from "../kit/outside.ts";
import { useBot, useMember, usePage } from "../kit/page.ts";
import { useWords } from "../kit/words.ts";
import { hostOf } from "../message/markdown/links.ts";
import { useBeginning } from "./beginning.ts";
import type { CardProps } from "./card-place.ts";
import styles from "./Publish.module.css";
import { Choose } from "./parts/Choose.tsx";
import { Actions, Frame, Note } from "./parts/Frame.tsx";
import { useSettled } from "./settled.ts";
import { Texts } from "./template/Texts.tsx";
import { textsIn } from "./template/texts.ts";
import { unfold } from "./unread.ts";

const readMade = shape({ url: string, copied: flag });

/** A Bot that is ready to be shared as a template. */
export function PublishCard({ card, place }: CardProps<"publish">) {
  const { host } = usePage();
  const member = useMember();
  const bot = useBot(card.bot ?? place.bot);
  const { busy, problem, act } = useActing();
  const [made, setMade] = useWords<ReturnType<typeof readMade> | undefined>("published", undefined, readMade);
  const published = card.published || made !== undefined;
  const url = card.url ?? made?.url;
  /** The page publishes it, or the Bot is asked to. */
  const own = !published && bot !== undefined && !member && place.templates !== undefined;
  const asks = !published && !place.templates;
  const {
    data: template,
    error,
    reload,
  } = useRemote(own ? `template ${bot.id}` : undefined, () => place.templates!.templateOf(bot!.id), {
    persist: false,
    // Whatever was said since may have changed it.
    anew: place.live,
  });
  const settled = useSettled(own, template);
  const [frame, leads] = useBeginning(template);
  const texts = own && template ? textsIn(template) : [];
  const names = texts.map((_, index) => `publish ${place.chat} ${card.title} ${index}`);

  const agree = (template: Blueprint) => {
    if (!leads() && !unfold(names.map((id) => ({ id })))) void act("publish", () => publish(template));
  };

  async function publish(template: Blueprint) {
    if (!equal(await reload(), template)) throw new Error(changedMeanwhile);
    const url = await place.templates!.publishTemplate(template).catch((error: Error) => {
      throw new Error(
        wentUnheard(error)
          ? "没等到回答，不知道发布了没有。再点一次「发布」，可能会多出一个链接。"
          : `没发布成：${error.message}`,
      );
    });
    const copied = await host.copy(url).then(
      () => true,
      () => false,
    );
    setMade({ url, copied });
  }

  return (
    <Frame label={card.title} ref={frame}>
      <header className={styles.head}>
        <b>{card.title}</b>
        <span className={styles.state} data-on={published || undefined}>
          {published ? "已发布" : "未发布"}
        </span>
      </header>
      <div className={styles.band} style={bot && { color: toneOf(bot.look) }}>
        {bot && <Avatar look={bot.look} size={72} />}
      </div>
      {card.summary && <Note>{card.summary}</Note>}
      {bot && bot.name !== card.title && !published && <Note tone="quiet">要发布的是「{bot.name}」</Note>}
      {own && template?.about && <Note>简介：{visible(template.about)}</Note>}
      {texts.length > 0 && <Texts texts={texts} names={names} />}
      {made && (
        <Note tone="quiet">
          {made.copied ? "链接已复制" : "链接"}：{made.url}
        </Note>
      )}
      {(problem || (own && error)) && <Note tone="error">{problem || error}</Note>}
      {(own || asks) && (
        <Note tone="quiet">任何拿到链接的人都能看到它的简介、设定、人设、开场建议、例行和技能</Note>
      )}
      <Actions>
        {own && (
          <Button
            tone="main"
            disabled={busy !== "" || !template}
            early={!settled}
            onClick={() => agree(template!)}
          >
            {busy ? "正在发布…" : "发布"}
          </Button>
        )}
        {asks && (
          <Choose
            card={card}
            place={{ ...place, send: (words) => leads() || place.send(words) }}
            choice="发布"
            chosen="已让它发布"
            tone="main"
          >
            发布
          </Choose>
        )}
        <Button
          title={url && hostOf(url)}
          disabled={!url && (!place.live || place.answer !== undefined)}
          onClick={() => (url ? open(url) : place.send(cardChoices(card).详情!))}
        >
          查看详情
        </Button>
      </Actions>
    </Frame>
  );
}
