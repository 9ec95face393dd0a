import { type RefObject, useRef } from "react";
import { flag, list, record, string } from "../../../shared/read.ts";
import { wentUnheard } from "../../../shared/unheard.ts";
import type { BuyCard as Buy } from "../../app/model/cards.ts";
import { useRemote } from "../../app/surroundings/remote.ts";
import { useActing } from "../kit/acting.ts";
import { Button } from "../kit/Button.tsx";
import { outside } from "../kit/outside.ts";
import { useMember, usePage } from "../kit/page.ts";
import { Select } from "../kit/Select.tsx";
import { useWords, wordsSaved } from "../kit/words.ts";
import styles from "./Buy.module.css";
import { useBeginning } from "./beginning.ts";
import type { CardProps } from "./card-place.ts";
import {
  allowPurchase,
  type Purchase,
  purchasesOf,
  refusePurchase,
  type VaultEntry,
  vaultOf,
} from "./cloud.ts";
import { type OneOf, useOneOf } from "./one-of.ts";
import { joined, lastDayText, moneyText } from "./parts/card-texts.ts";
import { Actions, Frame, Head, Note } from "./parts/Frame.tsx";
import { useSettled } from "./settled.ts";

const currencies = new Intl.DisplayNames("zh-CN", { type: "currency", fallback: "none" });

/** Many currencies share a sign, and differ by a factor of twenty. */
function currencyName(code: string): string | undefined {
  try {
    return code === "CNY" ? undefined : currencies.of(code);
  } catch {
    return undefined;
  }
}

const capOf = ({ maxTotal, currency }: Buy): string => moneyText(maxTotal, currency);

function allowText(card: Buy, grant: Purchase): string {
  const { item, price, routineName, until } = card;
  const routine = routineName ? `例行「${routineName}」` : "这个例行";
  const when = price ? `不高于 ${price} ` : "降下来";
  return (
    `允许${routine}在价格${when}时用${grant.cardLabel}直接买一次「${item}」，` +
    `含税费和运费最多 ${capOf(card)}，到 ${lastDayText(until)} 为止（授权 ${grant.id}）`
  );
}

const isYes = (answer?: string): boolean => answer?.startsWith("允许") ?? false;

/** Lets a routine buy one thing once, as soon as its price has come down. */
export function BuyCard({ card, place }: CardProps<"buy">) {
  const { live, answer, send } = place;
  const [allowed, setAllowed] = useWords("allowed", false, flag);
  const said = useRef(answer);
  said.current = answer;
  const [frame, leads] = useBeginning();
  return (
    <Frame label="降价时直接买一次？" ref={frame}>
      <Head mark="lock" title="降价时直接买一次？" note="允许后例行到价就下单，不再问你" />
      <dl className={styles.terms}>
        <dt>商品</dt>
        <dd>
          {card.item}
          <a {...outside(card.url)} title={card.url}>
            {card.site}
          </a>
        </dd>
        {card.price && (
          <>
            <dt>目标价</dt>
            <dd>不高于 {card.price}</dd>
          </>
        )}
        <dt>最多</dt>
        <dd>{joined(`${capOf(card)}（含税费和运费）`, currencyName(card.currency))}</dd>
        <dt>截至</dt>
        <dd>{lastDayText(card.until)}</dd>
        {card.routineName && (
          <>
            <dt>例行</dt>
            <dd>{card.routineName}</dd>
          </>
        )}
      </dl>
      {allowed || isYes(answer) ? (
        <Note tone="quiet">
          已允许。只能用一次，超过上限、换了网站或过了截止日都不会付款。随时可以在 设置 › 保险库 收回。
        </Note>
      ) : answer === undefined ? (
        <Terms
          card={card}
          bot={card.bot || place.bot}
          live={live}
          said={said}
          leads={leads}
          onAllowed={(grant) => {
            setAllowed(true);
            send(allowText(card, grant));
          }}
          onDecline={() => send(`先不让例行直接买「${card.item}」，到价时先问我`)}
        />
      ) : (
        <Note tone="quiet">没有允许，到价时 Bot 会先问你。</Note>
      )}
    </Frame>
  );
}

interface TermsProps {
  card: Buy;
  bot: string;
  live: boolean;
  /** How the card was answered, maybe on another device while this one waits for the cloud. */
  said: RefObject<string | undefined>;
  /** Leads to the terms, where they were out of sight. */
  leads(): boolean;
  onAllowed(grant: Purchase): void;
  onDecline(): void;
}

/** Where the site itself sends what is bought there. */
const known: VaultEntry = { id: "", kind: "contact", label: "用网站上已有的地址", summary: "" };

const sameEntry = (all: readonly VaultEntry[], { id }: VaultEntry) => all.find((one) => one.id === id);

/** What held before a press of which nobody knows what it has done. */
interface Unheard {
  before?: readonly string[];
  /** What was chosen then. */
  means?: string;
}
const nothing: Unheard = {};
const readUnheard = (raw: unknown): Unheard => ({
  before: list(record(raw).before).map(string),
  means: string(record(raw).means),
});

/** What the purchase is paid with, and where it goes. */
function Terms({ card, bot, live, said, leads, onAllowed, onDecline }: TermsProps) {
  const { host } = usePage();
  const member = useMember();
  const { data: vault } = useRemote("vault", () => vaultOf(host));
  const [unheard, setUnheard, heard] = useWords("unheard", nothing, readUnheard);
  const { busy, problem, act } = useActing();

  const of = (kind: string) => vault?.filter((entry) => entry.kind === kind);
  const cards = of("card");
  const used = useOneOf("means", cards, sameEntry);
  const goal = useOneOf("goal", vault && [known, ...of("contact")!], sameEntry);
  const whole = used.one !== undefined && goal.one !== undefined;
  const off = !live || member || busy !== "";
  const settled = useSettled(live, card, used.one?.id, goal.one?.id);

  async function allow() {
    const means = { bot, card: used.one!.id, contact: goal.one!.id || undefined };
    const chosen = `${means.card} ${means.contact}`;
    const known = unheard.means === chosen ? unheard.before : undefined;
    const before = known ?? (await purchasesOf(host, card)).map(({ id }) => id);
    setUnheard({ before, means: chosen });
    // Whoever presses again after a crash must not allow it twice.
    await wordsSaved();
    try {
      const grant = await allowPurchase(host, card, means, before);
      if (said.current === undefined) onAllowed(grant);
      else if (!isYes(said.current)) await refusePurchase(host, card);
    } catch (error) {
      if (wentUnheard(error))
        throw new Error("没等到回答，还不知道允许了没有。再点「允许」会先查清楚，点「先不」会收回。");
      heard();
      throw error;
    }
    heard();
  }
  async function decline() {
    // Another device may have allowed it; without the cloud nobody can tell.
    await refusePurchase(host, card).catch((error: unknown) => {
      if (unheard.before) throw error;
    });
    heard();
    onDecline();
  }

  return (
    <>
      <Means
        label="用哪张卡"
        all={cards}
        of={used}
        lacking={cards?.length ? "刚才那张不在了，重新选" : "保险库里还没有卡"}
        disabled={off}
      />
      <Means
        label="寄到"
        all={vault && [known, ...of("contact")!]}
        of={goal}
        lacking="刚才那个不在了，重新选"
        disabled={off}
      />
      {cards?.length === 0 && <Note tone="quiet">先在 设置 › 保险库 加一张卡。</Note>}
      {problem && <Note tone="error">{problem}</Note>}
      <Actions>
        <Button disabled={off} onClick={() => act("decline", decline, undefined, "没收回来")}>
          先不
        </Button>
        <Button
          tone="main"
          disabled={off || !whole}
          early={!settled}
          onClick={() => leads() || act("allow", allow)}
        >
          {member ? "要主人来允许" : busy === "allow" ? "正在设置…" : live ? "允许" : "已过期"}
        </Button>
      </Actions>
    </>
  );
}

interface MeansProps {
  label: string;
  all?: readonly VaultEntry[];
  of: OneOf<VaultEntry>;
  /** Stands there while none is chosen. */
  lacking: string;
  disabled: boolean;
}

function Means({ label, all = [], of: { one, choose }, lacking, disabled }: MeansProps) {
  const none = { value: "none", label: lacking };
  const options = all.map(({ id, label, summary }) => ({ value: id, label: joined(label, summary) }));
  return (
    <div className={styles.choice}>
      <span>{label}</span>
      <Select
        label={label}
        value={one?.id ?? none.value}
        disabled={disabled || all.length === 0}
        options={one ? options : [none, ...options]}
        onChange={(id) => choose(all.find((one) => one.id === id) ?? one)}
      />
    </div>
  );
}
