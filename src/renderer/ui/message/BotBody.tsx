import { memo, type ReactNode, useState } from "react";
import type { Asset } from "../../app/model/lines.ts";
import { useLocalTimes } from "../kit/today.ts";
import type { FileAccess } from "./access.ts";
import styles from "./BotBody.module.css";
import { FileCard } from "./FileCard.tsx";
import { MarkdownText } from "./Markdown.tsx";
import type { References } from "./markdown/blocks.ts";
import { completedTable } from "./markdown/unfinished.ts";
import { audioName, previewable } from "./names.ts";
import { BotPicture, BotTile } from "./Picture.tsx";
import { createMessageReader, type Piece } from "./pieces.ts";
import { Seg } from "./Seg.tsx";
import { TableCard } from "./TableCard.tsx";
import { BotAudio, BotVideo } from "./Video.tsx";
import { isWide } from "./wide.ts";

export interface BotBodyProps extends Partial<FileAccess> {
  text: string;
  assets?: readonly Asset[];
  /**
   * Where the line stands, as `reactionKey` tells it: files without an id are known by it. A reply in progress stands
   * nowhere yet.
   */
  home?: string;
  /** Opens the preview of a file. */
  onOpen?(asset: Asset): void;
  /** Opens the viewer at a picture or, to play it, at a video. */
  onMedia?(asset: Asset, play: boolean): void;
  /** The tray of one part, by what it copies and whether it is the last; asked for when it is to be seen. */
  tools?(copy: string, last: boolean): ReactNode;
  /** Sits on the last part. */
  badge?: ReactNode;
}

interface Part {
  key: string;
  copy: string;
  content: ReactNode;
}

const noAssets: readonly Asset[] = [];

/** What a Bot said: text, tables and files. A reply in progress is its text alone. */
export function BotBody(props: BotBodyProps) {
  const { text, home, assets = noAssets, read, onMedia, tools, badge } = props;
  const [readMessage] = useState(createMessageReader);
  const live = home === undefined;
  const { pieces, references } = readMessage(useLocalTimes(text), live);
  const parts = pieces.map(
    (piece, index): Part => ({
      key: `text ${index}`,
      copy: piece.text,
      content: <PieceView {...piece} references={references} live={live && index === pieces.length - 1} />,
    }),
  );

  const pictures = read && onMedia ? assets.filter(({ image }) => image) : noAssets;
  const grid = pictures.length > 1;
  if (grid && read && onMedia) {
    parts.push({
      key: "pictures",
      copy: pictures.map(({ name }) => name).join("、"),
      content: (
        <div className={styles.grid}>
          {pictures.map((asset, index) => (
            <BotTile key={index} asset={asset} home={home} read={read} onOpen={() => onMedia(asset, false)} />
          ))}
        </div>
      ),
    });
  }
  for (const [index, asset] of (grid ? assets.filter(({ image }) => !image) : assets).entries()) {
    parts.push({ key: `file ${index}`, copy: asset.name, content: <BotFile {...props} asset={asset} /> });
  }

  if (parts.length === 0) return null;
  return (
    <div className={styles.body} data-notes>
      {parts.map(({ key, copy, content }, index) => {
        const last = index === parts.length - 1;
        return (
          <Seg key={key} badge={last && badge} tools={tools && (() => tools(copy, last))}>
            {content}
          </Seg>
        );
      })}
    </div>
  );
}

type PieceViewProps = Piece & { references: References; live: boolean };

/** Drawn again only when something in it changes: a reply in progress grows at its end. */
const PieceView = memo(function PieceView({ references, live, ...piece }: PieceViewProps) {
  return piece.kind === "table" ? (
    <TableCard text={live ? completedTable(piece.text) : piece.text} references={references} />
  ) : (
    <div className={styles.bubble} data-wide={isWide(piece.text) || undefined} data-quotable>
      <MarkdownText blocks={piece.blocks} references={references} notes={piece.notes} />
    </div>
  );
});

/** A file that stands alone, as what it is. */
function BotFile({ asset, home, read, onSave, onOpen, onMedia }: BotBodyProps & { asset: Asset }) {
  const { name, size, image, video } = asset;
  const open = onOpen && (image || previewable(name)) ? () => onOpen(asset) : undefined;
  const card = (onOpenCard?: () => void) => (
    <FileCard name={name} size={size} onSave={onSave && (() => onSave(asset))} onOpen={onOpenCard} />
  );
  if (read) {
    const shared = { asset, home, read };
    if (image && onMedia) {
      return <BotPicture {...shared} onOpen={() => onMedia(asset, false)} fallback={card(open)} />;
    }
    if (!image && !video && audioName(name)) return <BotAudio {...shared} fallback={card()} />;
    if (video && onMedia) {
      return <BotVideo {...shared} onOpen={() => onMedia(asset, true)} fallback={card()} />;
    }
  }
  return card(open);
}
