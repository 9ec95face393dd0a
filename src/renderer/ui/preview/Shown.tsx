/*
 * Draws a preview's body by its kind: PDFs and converted documents in frames of their own,
 * Markdown and plain lines in a scrolling box, sheets through the table handed in. The children
 * are drawn for `none` alone.
 */
import type { ReactNode } from "react";
import { Markdown } from "../message/Markdown.tsx";
import type { Body } from "./body.ts";
import type { Table } from "./columns.ts";
import { Lines } from "./Lines.tsx";
import styles from "./Preview.module.css";
import { paper } from "./paper.ts";
import { Sheet } from "./Sheet.tsx";

interface ShownProps {
  body: Body;
  name: string;
  /** Of the sheet that is chosen. */
  table?: Table;
  /** What stands here when nothing of the file can be shown. */
  children: ReactNode;
}

/** What of the file can be drawn. */
export function Shown({ body, name, table, children }: ShownProps) {
  switch (body.kind) {
    case "pdf":
      return <iframe className={styles.document} title={name} src={`${body.address}#navpanes=0&view=FitH`} />;
    case "html":
      // The empty sandbox allows neither scripts nor new windows, so a link, which `paper` aims at
      // a new window by default, opens nothing.
      return (
        <div className={styles.desk}>
          <iframe className={styles.paper} title={name} sandbox="" srcDoc={paper(body.html)} />
        </div>
      );
    case "sheets":
      // Without a chosen table nothing is drawn, not even the children.
      return table && <Sheet table={table} />;
    case "markdown":
      return (
        <div className={styles.scroller}>
          <Markdown text={body.text} className={styles.words} gradual />
        </div>
      );
    case "lines":
      return (
        <div className={styles.scroller}>
          <Lines text={body.text} />
        </div>
      );
    case "none":
      return <div className={styles.said}>{children}</div>;
  }
}
