import { isEndless, sized } from "../../../shared/drawing.ts";
import { beforeDrawing, isCareful } from "../../app/surroundings/careful.ts";
import { decodeText } from "../../app/surroundings/decode.ts";
import { ends, mimeOf } from "./names.ts";

const drawing = ends("svg");

const isJpeg = ([first, second]: Uint8Array): boolean => first === 0xff && second === 0xd8;

/**
 * The bytes of a file as a page can show them. Fails as a browser does with what is no picture where drawing it would
 * hold the page for hours.
 */
export function drawable(name: string, bytes: Uint8Array<ArrayBuffer>): Blob {
  if (!drawing(name)) return new Blob([bytes], { type: isJpeg(bytes) ? "image/jpeg" : mimeOf(name) });
  const text = decodeText(bytes);
  if (isCareful() || isEndless(text)) throw new DOMException("more than can be drawn", "EncodingError");
  beforeDrawing();
  return new Blob([sized(text)], { type: mimeOf(name) });
}
