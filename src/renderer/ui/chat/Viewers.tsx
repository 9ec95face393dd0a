import { useEffect, useMemo, useState } from "react";
import type { Bot } from "../../app/model/bots.ts";
import { useStore } from "../../app/store/store.ts";
import { prepare } from "../../app/surroundings/attach.ts";
import { opened } from "../kit/opened.tsx";
import { usePage } from "../kit/page.ts";
import { lastSaid, useAnswer } from "./Answer.tsx";
import { galleryOf, quoteOf } from "./media.ts";
import { useView, useViewState, type ViewState } from "./view.ts";
import { WaitingAbove } from "./Waiting.tsx";

const MediaViewer = opened(async () => (await import("../viewer/MediaViewer.tsx")).MediaViewer);
const Preview = opened(async () => (await import("../preview/Preview.tsx")).Preview);

/** What is opened over the chat: pictures, videos and files of its lines, and what other screens hand over. */
export function Viewers({ bot }: { bot: Bot }) {
  const view = useView();
  const media = useViewState("media");
  const file = useViewState("file");
  const [peeking, store] = useStore((state) =>
    state.peeking?.bot === view.chat ? state.peeking : undefined,
  );
  useEffect(() => {
    if (!peeking) return;
    view.set({ file: peeking.source, media: undefined });
    store.patchPeek();
  }, [peeking, view, store]);
  return media || file ? <Opened bot={bot} media={media} file={file} /> : null;
}

function Opened({ bot, media, file }: { bot: Bot } & Pick<ViewState, "media" | "file">) {
  const view = useView();
  const page = usePage();
  const { answer, ask, annotate } = useAsking(bot, media ?? file);
  const asks = !view.room && !file?.aside;
  const gallery = useMemo(() => galleryOf(page, view, { media, file }), [page, view, media, file]);
  const shared = {
    look: bot.look,
    answer,
    waiting: <WaitingAbove />,
    onClose: () => view.set({ media: undefined, file: undefined }),
  };
  if (gallery) {
    const asking = asks && {
      annotate,
      ask: (text: string, { name }: { name: string }) => ask(text, quoteOf(file ?? { name })),
    };
    return <MediaViewer key={gallery.items[0]?.key} {...shared} {...gallery} {...asking} scope={view.chat} />;
  }
  if (!file) return null;
  const asking = asks && { ask: (text: string) => ask(text, quoteOf(file)) };
  return <Preview {...shared} {...asking} scope={view.chat} source={file} />;
}

/** Asks the Bot from a viewer, and shows there what it says to that. */
function useAsking(bot: Bot, about: unknown) {
  const { chat, store } = useView();
  const [asked, setAsked] = useState<{ about: unknown; since?: string }>();
  const answer = useAnswer(bot, asked?.about === about ? asked : undefined);
  const note = () => setAsked({ about, since: lastSaid(store.snapshot().lines[chat])?.id });
  return {
    answer,
    ask(text: string, quote: string) {
      note();
      void store.send(chat, text, { quote: { id: "", text: quote } });
    },
    async annotate(text: string, picture: File) {
      const attachments = [await prepare(picture, "paste")];
      note();
      void store.send(chat, text, { attachments });
    },
  };
}
