/*
 * Turns the parsed blocks of a text into React elements, one component per block. Leaf kinds go to
 * `drawText`, Code, Formula or Table, while quotes and list items lead back into Blocks, so nested
 * blocks are drawn by recursion. `references` is handed down unchanged on the way, since running
 * text at a deeper level may need it.
 */
import { memo, type ReactNode } from "react";
import { Glyph } from "../../kit/Icon.tsx";
import type { Block, Item, References } from "./blocks.ts";
import { Code } from "./Code.tsx";
import { directionOf } from "./direction.ts";
import { Formula } from "./Formula.tsx";
import { drawText } from "./Inline.tsx";
import styles from "./Markdown.module.css";
import { Table } from "./Table.tsx";

interface BlocksProps {
  blocks: readonly Block[];
  references: References;
}

/** Blocks keep their identity while nothing in them changes, and then they are not drawn again. */
export const Blocks = ({ blocks, references }: BlocksProps): ReactNode =>
  blocks.map((block, index) => <OneBlock key={index} block={block} references={references} />);

/**
 * memo compares both props by identity: a new `references` object draws the block again even where
 * `block` is the same.
 */
const OneBlock = memo(function OneBlock({ block, references }: { block: Block; references: References }) {
  switch (block.kind) {
    case "paragraph":
      return <p>{drawText(block.text, references)}</p>;
    case "heading": {
      // The level becomes the tag name, so 3 gives h3; the cast to h1 is there for the type
      // checker alone.
      const Title = `h${block.level}` as "h1";
      return <Title>{drawText(block.text, references)}</Title>;
    }
    case "rule":
      return <hr />;
    case "code":
      return <Code language={block.language} text={block.text} />;
    case "math":
      return <Formula text={block.text} display />;
    case "quote":
      return (
        <blockquote dir={directionOf(block.blocks)}>
          <Blocks blocks={block.blocks} references={references} />
        </blockquote>
      );
    case "table":
      return <Table aligns={block.aligns} rows={block.rows} references={references} />;
    case "list": {
      const { start } = block;
      const List = start === undefined ? "ul" : "ol";
      // Digits of the last number, the widest for ordinary lists: five items from 98 end at 102,
      // which makes 3 digits and a padding of 0.6 * 3 + 0.6 = 2.4em. Up to two digits no padding
      // is set here.
      const digits = start === undefined ? 0 : String(start + block.items.length - 1).length;
      return (
        <List
          start={start}
          dir={directionOf([block])}
          style={digits > 2 ? { paddingInlineStart: `${0.6 * digits + 0.6}em` } : undefined}
          data-loose={block.loose || undefined}
        >
          {block.items.map((item, index) => (
            <OneItem
              key={index}
              item={item}
              number={start === undefined ? undefined : start + index}
              references={references}
            />
          ))}
        </List>
      );
    }
  }
});

interface OneItemProps {
  item: Item;
  number?: number;
  references: References;
}

const OneItem = memo(function OneItem({ item, number, references }: OneItemProps) {
  // `done` has three states: undefined is an ordinary item without a tick, while false is an open
  // task and still gets an empty one.
  const { done, blocks } = item;
  return (
    <li data-number={number} data-task={done === undefined ? undefined : done ? "☑" : "☐"}>
      {done !== undefined && <Tick done={done} />}
      <Blocks blocks={blocks} references={references} />
    </li>
  );
});

const Tick = ({ done }: { done: boolean }) => (
  <span
    className={styles.task}
    role="img"
    aria-label={done ? "已完成" : "未完成"}
    data-done={done || undefined}
  >
    {done && <Glyph name="check" size={11} stroke={2} />}
  </span>
);
