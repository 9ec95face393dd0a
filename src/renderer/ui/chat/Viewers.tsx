import { useEffect, useMemo, useState } from "react";
import type { Bot } from "../../app/model/bots.ts";
import { useStore } from "../../app/store/store.ts";
import { prepare } from "../../app/surroundings/attach.ts";
import { opened } from "../kit/opened.tsx";
import { usePage } from "../kit/page.ts";
import { type Asked, asOf, useAnswer } from "./Answer.tsx";
import { turnTo } from "./jumps.ts";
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
  const { answer, ask, annotate } = useAsking(bot, media ?? file, file?.thread);
  const thread = file?.thread;
  // A room has nobody to ask, and a thread takes no pictures.
  const asks = !view.room || thread !== undefined;
  const gallery = useMemo(() => galleryOf(page, view, { media, file }), [page, view, media, file]);
  const shared = {
    look: bot.look,
    answer,
    waiting: <WaitingAbove />,
    onClose: () => view.set({ media: undefined, file: undefined }),
  };
  if (gallery) {
    const asking = asks && {
      ...(thread === undefined && { annotate }),
      ask: (text: string, { name }: { name: string }) =>
        ask(text, quoteOf(file && !file.among ? file : { name })),
    };
    return <MediaViewer key={gallery.items[0]?.key} {...shared} {...gallery} {...asking} scope={view.chat} />;
  }
  if (!file) return null;
  const asking = asks && { ask: (text: string) => ask(text, quoteOf(file)) };
  return <Preview {...shared} {...asking} scope={view.chat} source={file} />;
}

/** Asks the Bot from a viewer, in the thread that the file is from, and shows there what comes of that. */
function useAsking(bot: Bot, about: unknown, thread?: string) {
  const view = useView();
  const { chat, store } = view;
  const [asked, setAsked] = useState<{ about: unknown; at: Asked }>();
  const answer = useAnswer({
    bot,
    thread,
    stops: true,
    asked: asked?.about === about ? asked?.at : undefined,
    onOpen: (line) => void turnTo(view, thread === undefined ? line : undefined),
  });
  const note = () => {
    const { lines, threadLines } = store.snapshot();
    setAsked({ about, at: asOf(thread === undefined ? lines[chat] : threadLines[thread]) });
  };
  return {
    answer,
    ask(text: string, quote: string) {
      note();
      if (thread !== undefined) void store.sendThread(thread, `[回复：${quote}]\n${text}`);
      else void store.send(chat, text, { quote: { id: "", text: quote } });
    },
    async annotate(text: string, picture: File) {
      const attachments = [await prepare(picture, "paste")];
      note();
      void store.send(chat, text, { attachments });
    },
  };
}
