/*
 * Builds the uneditable elements that stand for names and quotes in the field, and finds the piece
 * behind such an element again. Two weak maps tie both together by object identity, so an equal
 * copy of a piece gets an element of its own.
 */
import { cut } from "../../../shared/read.ts";
import { quoteLabel, unquoted } from "../../app/model/draft.ts";
import { lookToAvatar } from "../../app/model/looks.ts";
import { appLogos, monoLogos } from "../kit/logos.ts";
import styles from "./Editor.module.css";
import type { Piece } from "./rows.ts";

type Chip = Exclude<Piece, string>;

const nodes = new WeakMap<Chip, HTMLElement>();
const pieces = new WeakMap<Node, Chip>();

/** The element that stands for a name or a quote; always the same for the same one. */
export function chipOf(piece: Chip, glyph: Node): HTMLElement {
  const known = nodes.get(piece);
  if (known) return known;
  const chip = document.createElement("span");
  chip.contentEditable = "false";
  chip.dataset.kind = piece.kind;
  chip.className = styles.chip!;
  if (piece.kind === "quote") {
    // Without trimEnd, a line break at the end would leave an empty last line after the split.
    const text = unquoted(piece.lines.trimEnd().split("\n"));
    chip.title = text.length > 400 ? `${cut(text, 400)}…` : text;
    chip.append(glyph.cloneNode(true), quoteLabel(text));
  } else {
    if (piece.kind === "bot") chip.append(face(lookToAvatar(piece.look)));
    // Only own keys count: an app called "constructor" would otherwise find an inherited property
    // instead of a logo.
    if (piece.kind === "app" && Object.hasOwn(appLogos, piece.app)) {
      const logo = face(appLogos[piece.app]!);
      logo.toggleAttribute("data-mono", monoLogos.has(piece.app));
      chip.append(logo);
    }
    chip.append(piece.name);
  }
  nodes.set(piece, chip);
  pieces.set(chip, piece);
  return chip;
}

export const pieceOf = (node: Node): Chip | undefined => pieces.get(node);

function face(address: string): HTMLImageElement {
  const image = new Image(16, 16);
  image.src = address;
  image.alt = "";
  image.draggable = false;
  return image;
}
