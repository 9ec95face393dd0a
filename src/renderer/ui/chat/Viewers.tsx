import { opened } from "../kit/opened.tsx";
import { useView, useViewState } from "./view.ts";

const MediaViewer = opened(async () => (await import("../viewer/MediaViewer.tsx")).MediaViewer);
const Preview = opened(async () => (await import("../preview/Preview.tsx")).Preview);

/** What lines open over the chat: their pictures, videos and files. */
export function Viewers() {
  const view = useView();
  const media = useViewState("media");
  const file = useViewState("file");
  return (
    <>
      {media && <MediaViewer chat={view.chat} {...media} onClose={() => view.set({ media: undefined })} />}
      {file && <Preview source={file} onClose={() => view.set({ file: undefined })} />}
    </>
  );
}
