/*
 * Draws a page of specimens: Bot answers, a reply being written, files, the person's bubbles,
 * banners and reactions, all from made-up data. The store is created on the demo host and
 * registered before anything is rendered, and `PageOf` gives the components their access to it.
 * `Bot` and `User` wrap the chat's real components and fill most callbacks with `nothing`, so a
 * press on those has no effect here. The address picks the theme and, if wanted, a single section.
 */
import "../../kit/tokens.css";
import "../../kit/base.css";
import { type ReactNode, useEffect, useState } from "react";
import { createRoot } from "react-dom/client";
import { base64 } from "../../../app/model/attachments.ts";
import type { Asset, SendState, UserLine } from "../../../app/model/lines.ts";
import { type Color, colorNames, type Look } from "../../../app/model/looks.ts";
import type { ReactionChip } from "../../../app/model/reactions.ts";
import { createStore, setStore } from "../../../app/store/store.ts";
import { demoHost } from "../../../demo/host.ts";
import { artifacts } from "../../../demo/world/seeds/artifacts.ts";
import { whiteboard } from "../../../demo/world/seeds/pictures.ts";
import { pageOf } from "../../app/page-of-store.ts";
import { PageOf } from "../../kit/page.ts";
import { Banner } from "../Banner.tsx";
import { BotBody, type BotBodyProps } from "../BotBody.tsx";
import { chipsWidth, looking } from "../chips.ts";
import { installCopying } from "../copying.ts";
import { QuotePill } from "../QuotePill.tsx";
import { ReactionRow } from "../ReactionRow.tsx";
import { SendNote } from "../SendNote.tsx";
import { SpeakerFace } from "../Speaker.tsx";
import { Tools } from "../Tools.tsx";
import { toneStyle } from "../tone.ts";
import { UserBody } from "../UserBody.tsx";
import styles from "./page.module.css";
import { longText, texts } from "./texts.ts";

const query = new URLSearchParams(location.search);
// Set before the first render, so the page is drawn in the chosen theme from the start; without
// "?theme=" it is "system".
document.documentElement.dataset.theme = query.get("theme") ?? "system";
const store = createStore({ host: demoHost("chat") });
setStore(store);
store.patch({ selection: "main" });
installCopying();

/** With "?only=文字", one section alone. */
function Section({ title, children }: { title: string; children: ReactNode }) {
  // Without "only" the title is compared with itself, so every section shows. A value that fits no
  // title leaves the page without sections.
  if ((query.get("only") ?? title) !== title) return null;
  return (
    <section id={title}>
      <h2>{title}</h2>
      {children}
    </section>
  );
}

const nothing = () => {};

/**
 * `names` holds one name whatever the count: `chip("👍", 12)` counts twelve and names one.
 */
const chip = (emoji: string, count: number, mine = false): ReactionChip => ({
  emoji,
  count,
  mine,
  names: [mine ? "你" : "小满"],
});

/** A Bot's line with all that the chat gives it. */
function Bot({ id, chips = [], ...body }: { id: string; chips?: ReactionChip[] } & BotBodyProps) {
  // `chips` counts only at the first render; afterwards the row changes through `react` alone.
  const [shown, setShown] = useState(chips);
  const own = shown.find(({ mine }) => mine)?.emoji;
  // The person has at most one reaction: the old one goes before the new one is added. With 🎉 as
  // their own beside two 👍, choosing ❤️ leaves 👍 2 and ❤️ 1, and `react(undefined)` leaves just 👍
  // 2.
  const react = (emoji?: string) => {
    const others = shown.filter(({ mine }) => !mine);
    setShown(emoji ? [...others, chip(emoji, 1, true)] : others);
  };
  // `body` is spread after the defaults, so a specimen can replace `read` or `onSave`, but before
  // `badge` and `tools`, which therefore stay tied to `shown`. Pressing the reaction that is
  // already one's own sends undefined and so removes it.
  return (
    <BotBody
      home={`specimen|${id}`}
      read={read}
      onSave={async () => "saved"}
      onOpen={nothing}
      onMedia={nothing}
      {...body}
      badge={
        <ReactionRow
          groups={shown}
          side="bot"
          reactKey={`specimen|${id}`}
          onToggle={(emoji) => react(emoji === own ? undefined : emoji)}
        />
      }
      tools={(text, last) => (
        <Tools
          side="bot"
          text={text}
          id={id}
          reaction={own}
          onReact={react}
          onReply={nothing}
          shifted={last ? chipsWidth(shown) : 0}
        />
      )}
    />
  );
}

/**
 * An artifact goes before the name: `chart` ends in ".png" too but has an `artifactId`, so its
 * bytes come from `artifacts` if that id is there. Other ".png" names get a drawn whiteboard. The
 * rest, such as "合同.docx", are rejected, which lets one see how a failed read looks.
 */
async function read({ name, artifactId }: Asset): Promise<string> {
  const file = artifacts[artifactId ?? ""];
  if (file) return base64(await file());
  if (name.endsWith(".png")) return base64(whiteboard(name));
  throw new Error("没找到这个文件");
}

const picture = (name: string, width = 600, height = 800): Asset => ({ name, image: true, width, height });
const chart = { name: "气温.png", image: true, artifactId: "a3", width: 480, height: 300 };
const clip: Asset = { name: "气温变化.webm", image: false, video: true, artifactId: "a5" };
/**
 * Without a size the field is undefined, as for "路演.key", so the list shows files of known and
 * unknown size side by side.
 */
const file = (name: string, size?: number): Asset => ({ name, image: false, size });

const look = (color: Color): Look => ({ shape: "hex", color });

/**
 * `more` comes last and can replace any default, `files` among them.
 */
const said = (id: string, text: string, more: Partial<UserLine> = {}): UserLine => ({
  id,
  role: "user",
  text,
  files: [],
  ...more,
});

function User({
  line,
  chips = [],
  color = "sky",
}: {
  line: UserLine;
  chips?: ReactionChip[];
  color?: Color;
}) {
  // The tone is set on the wrapper, so the quote, the bubble and the send note all inherit its
  // custom properties.
  return (
    <div className={styles.user} style={toneStyle(look(color))}>
      {line.quote && <QuotePill text={line.quote} onOpen={nothing} />}
      <UserBody
        chat="specimen"
        line={line}
        onMedia={nothing}
        onOpen={nothing}
        badge={<ReactionRow groups={chips} side="user" reactKey={`specimen|${line.id}`} />}
        tools={(text) => (
          <Tools side="user" text={text} id={line.id} onReply={nothing} shifted={chipsWidth(chips)} />
        )}
      />
      {line.send && <SendNote send={line.send} onResend={nothing} onDiscard={nothing} />}
    </div>
  );
}

const sends: SendState[] = [
  { state: "sending", since: 0 },
  { state: "queued", since: 0, offlineAt: Date.UTC(2026, 10, 27, 3) },
  { state: "failed", since: 0, error: "云电脑没有回应" },
];

const whiteboards = [1, 2, 3, 4, 5].map(
  (number) => `media://inbound/白板_${number}---0000000${number}-aaaa-4bbb-8ccc-00000000000${number}.png`,
);
/**
 * Keyed by the very references in `whiteboards`, because the size of an inbound picture is looked
 * up by its reference.
 */
const sizes = Object.fromEntries(whiteboards.map((ref) => [ref, { width: 600, height: 800 }]));

/** A reply that is being written; it begins anew when it has ended. */
function Writing() {
  const whole = longText(6000);
  const [length, setLength] = useState(0);
  useEffect(() => {
    // Six characters every 40 ms make 150 a second, so 6,000 take about 40 seconds. The count
    // reaches 6,006 before it returns to 0; `slice` stops at the end of the text, so the surplus
    // does no harm.
    const timer = setInterval(() => setLength((now) => (now > whole.length ? 0 : now + 6)), 40);
    return () => clearInterval(timer);
  }, [whole.length]);
  // Cuts fall anywhere, even within a code fence or a table row, so `BotBody` is shown with
  // half-written Markdown as well.
  return <BotBody text={whole.slice(0, length)} />;
}

const phases = [
  { phase: "resting" },
  { phase: "connecting", waking: true },
  { phase: "offline", reason: "连不上云端，检查一下网络" },
] as const;

function Banners() {
  const [at, setAt] = useState(0);
  // The banner gets its phase through the store and not as a property, so each step patches `link`
  // there. `at` stays within `phases` because the button wraps it: after 2 comes (2 + 1) % 3 = 0.
  useEffect(() => store.patch({ link: phases[at]! }), [at]);
  return (
    <>
      <Banner />
      <button type="button" onClick={() => setAt((at + 1) % phases.length)}>
        下一个
      </button>
    </>
  );
}

const Page = () => (
  <main className={styles.page}>
    <Section title="文字">
      {Object.entries(texts).map(([name, text], index) => (
        <Bot
          key={name}
          id={name}
          text={text}
          chips={index === 0 ? [chip("👍", 2), chip("🎉", 1, true)] : []}
        />
      ))}
    </Section>
    <Section title="正在写">
      <Writing />
    </Section>
    <Section title="文件">
      <Bot id="one" text="这周的气温做成了图。" assets={[chart]} chips={[chip("❤️", 1, true)]} />
      <Bot
        id="many"
        text=""
        assets={[
          picture("一.png"),
          picture("二.png", 800, 600),
          picture("三.png"),
          chart,
          file("评审议程.pdf", 248_112),
        ]}
      />
      <Bot id="film" text="" assets={[clip]} />
      <Bot
        id="files"
        text=""
        assets={[
          file("预算 2027（第三版，含差旅与设备采购明细，待财务确认）.xlsx", 18_400),
          file("合同.docx", 1_204_000),
          file("路演.key"),
          file("素材.zip", 48_000_000),
          file("说明"),
        ]}
      />
    </Section>
    <Section title="我">
      <User line={said("u1", "明天东京天气怎么样？要是下雨，提醒我带伞。")} chips={[chip("👌", 1)]} />
      <User
        line={said("u2", "> 周三出发最合适\n> 机票比周五便宜三成\n\n就这么定。@小满 帮我把行程发给 @阿策", {
          quote: "三家的报价都到了，按三年总价排：",
        })}
        color="coral"
      />
      <User
        line={said("u3", "看看这几张", { files: ["白板 1.png"], inbound: whiteboards, sizes })}
        color="indigo"
      />
      <User line={said("u4", "", { files: ["需求.pdf", "说明.txt"] })} />
      <User
        line={said("u5", "", { files: [], inbound: whiteboards.slice(0, 1), sizes })}
        chips={[chip(looking, 1)]}
      />
      {sends.map((send, index) => (
        <User key={index} line={said(`s${index}`, "帮我约个会", { send })} color="mint" />
      ))}
      {colorNames.map((color) => (
        <User key={color} line={said(color, `这是 ${color} 的气泡`)} color={color} />
      ))}
    </Section>
    <Section title="其他">
      <Banners />
      <div className={styles.line}>
        <SpeakerFace
          who={{ id: "a", name: "数据分析师", look: look("violet") }}
          onOpen={nothing}
          onProfile={nothing}
        />
        <ReactionRowAlone />
      </div>
    </Section>
  </main>
);

/**
 * `Page` uses this constant from above its declaration; that works because `Page` first runs after
 * the call to `render` below, when the whole module has been read.
 */
const ReactionRowAlone = () => (
  <ReactionRow groups={[chip(looking, 1), chip("👍", 12)]} side="bot" reactKey="specimen|alone" />
);

createRoot(document.getElementById("root")!).render(
  <PageOf value={pageOf(store)}>
    <Page />
  </PageOf>,
);
