import { isEndless } from "../../../shared/drawing.ts";
import { decodeText } from "../../app/surroundings/decode.ts";
import { ends } from "./names.ts";

const drawing = ends("svg");

/** Fails as a browser does with what is no picture: drawing this one would hold the page for hours. */
export function refuseEndless(name: string, bytes: Uint8Array): void {
  if (drawing(name) && isEndless(decodeText(bytes)))
    throw new DOMException("more than can be drawn", "EncodingError");
}
