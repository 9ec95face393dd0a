import { namedTexts } from "../../../shared/read.ts";
import { ofGateway } from "./gateway.ts";
import { readJson, type Surroundings, thisPage, write } from "./surroundings.ts";

const key = "halvex.thumbs";
const most = 300;
const restMs = 400;
const width = 16;

type Picture = Pick<HTMLImageElement, "naturalWidth" | "naturalHeight">;

function draw(picture: Picture, height: number): string {
  const canvas = document.createElement("canvas");
  canvas.width = width;
  canvas.height = height;
  canvas.getContext("2d")!.drawImage(picture as HTMLImageElement, 0, 0, width, height);
  return canvas.toDataURL("image/jpeg", 0.7);
}

/** Tiny copies of pictures, shown blurred while a picture loads again. */
function createThumbs({ storage, clock }: Surroundings, shrink = draw) {
  let thumbs: Map<string, string> | undefined;
  let writing: (() => void) | undefined;

  const table = (): Map<string, string> => {
    thumbs ??= new Map(Object.entries(namedTexts(readJson(storage, key))));
    return thumbs;
  };

  return {
    thumbOf: (id: string): string | undefined => table().get(id),

    keepThumb(id: string, picture: Picture) {
      const known = table();
      if (!id || known.has(id) || picture.naturalWidth === 0) return;
      const height = Math.round((width * picture.naturalHeight) / picture.naturalWidth);
      try {
        known.set(id, shrink(picture, Math.min(32, Math.max(4, height))));
      } catch {
        return;
      }
      for (const oldest of known.keys()) {
        if (known.size <= most) break;
        known.delete(oldest);
      }
      writing?.();
      writing = clock.after(restMs, () => write(storage, key, JSON.stringify(Object.fromEntries(known))));
    },

    forget() {
      writing?.();
      thumbs = new Map();
      storage.removeItem(key);
    },
  };
}

const page = createThumbs(thisPage);
ofGateway(page.forget);

export const { thumbOf, keepThumb } = page;
