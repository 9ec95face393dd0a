import { type ReactNode, useEffect, useRef, useState } from "react";
import type { Look } from "../../app/model/looks.ts";
import type { PreviewSource } from "../../app/model/preview.ts";
import { gatewayBack, gatewayTable } from "../../app/surroundings/gateway.ts";
import { Button, IconButton } from "../kit/Button.tsx";
import { useCovered } from "../kit/covered.ts";
import { composing, systemKeys } from "../kit/keyboard.ts";
import { useFocusBack, useLayer } from "../kit/layers.ts";
import { usePage } from "../kit/page.ts";
import { Tabs } from "../kit/Tabs.tsx";
import { Markdown } from "../message/Markdown.tsx";
import { toneStyle } from "../message/tone.ts";
import { AskBar } from "./AskBar.tsx";
import { type Body, givenBody, readBody, type SheetBody } from "./body.ts";
import { steady, type Table } from "./columns.ts";
import { Lines } from "./Lines.tsx";
import styles from "./Preview.module.css";
import { paper } from "./paper.ts";
import { Sheet } from "./Sheet.tsx";

export interface PreviewProps {
  source: PreviewSource;
  /** Of the chat's Bot or room. */
  look: Look;
  /** Where the file belongs: what one began to ask about it is there when one comes back. */
  scope?: string;
  onClose(): void;
  ask?(text: string): void;
  /** What the Bot says to it. */
  answer?: ReactNode;
  /** What the Bot needs from the person meanwhile. */
  waiting?: ReactNode;
}

/** One file over the chat. Another source starts afresh. */
export function Preview(props: PreviewProps) {
  const [shown, setShown] = useState({ source: props.source, serial: 0 });
  if (shown.source !== props.source) setShown({ source: props.source, serial: shown.serial + 1 });
  return <OpenFile key={shown.serial} {...props} />;
}

/** The chat, and the pane that lies over it where the window is small, from which the file may have been opened. */
function behind(file: Element): Element[] {
  const panes = [...(file.closest("[data-panes]")?.children ?? [])];
  const over = panes.filter((pane) => /absolute|fixed/.test(getComputedStyle(pane).position));
  return [...file.parentElement!.children, ...over].filter(
    (one) => !one.contains(file) && !one.matches("[data-list]"),
  );
}

const wordsOf = (error: unknown, otherwise: string): string =>
  (error instanceof Error && error.message) || otherwise;

/** Questions about files that were not sent yet. */
const begun = gatewayTable<string>();

function OpenFile({ source, look, scope = "", onClose, ask, answer, waiting }: PreviewProps) {
  const { host } = usePage();
  const { name, label = name, load, save, reveal } = source;
  const [body, setBody] = useState(() => givenBody(source));
  const [problem, setProblem] = useState("");
  const [sheet, setSheet] = useState(0);
  const [looking, setLooking] = useState(false);
  const [saving, setSaving] = useState(false);
  const place = `${scope}|${label}`;
  const [question, setQuestion] = useState(() => begun.get(place) ?? "");
  const bytes = useRef<Promise<string>>(undefined);
  const root = useRef<HTMLElement>(null);
  const takes = useLayer("file");
  useFocusBack();
  useCovered(() => behind(root.current!));

  /** The file is fetched once, unless that failed. */
  const fetchOnce = (from: NonNullable<typeof load>) => {
    bytes.current ??= from().catch((error) => {
      bytes.current = undefined;
      throw error;
    });
    return bytes.current;
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: once for a source
  useEffect(() => {
    let gone = false;
    let address: string | undefined;
    const open = async (from: NonNullable<typeof load>) => {
      const read = await readBody(name, await fetchOnce(from), host);
      if (read.kind === "pdf") address = read.address;
      if (!gone) setBody(read);
      else if (address) URL.revokeObjectURL(address);
    };
    let missing = !body;
    const bring = () => {
      if (!missing || !load) return;
      missing = false;
      setProblem("");
      open(load).catch((error) => {
        missing = true;
        if (!gone) setProblem(wordsOf(error, "没取到这个文件"));
      });
    };
    bring();
    const endRetries = gatewayBack.subscribe(bring);
    if (!ask) root.current?.focus({ preventScroll: true });
    return () => {
      gone = true;
      endRetries();
      if (address) URL.revokeObjectURL(address);
    };
  }, []);

  const canLook = host.kind === "desktop" && /mac/i.test(navigator.userAgent) && load !== undefined;
  const quickLook = async () => {
    if (!canLook || looking) return;
    setLooking(true);
    await fetchOnce(load)
      .then((base64) => host.quickLook(name, base64))
      .catch((error) => setProblem(wordsOf(error, "打不开快速查看")));
    setLooking(false);
  };
  const saveFile = async () => {
    setSaving(true);
    await save?.().catch((error) => setProblem(wordsOf(error, "没存下来")));
    setSaving(false);
  };
  const revealFile = async () => {
    const shown = await reveal?.().catch(() => true);
    if (shown === false) setProblem("这个文件在云电脑上，先存下来再看");
  };

  const onKey = useRef<(event: KeyboardEvent) => void>(() => {});
  onKey.current = (event) => {
    if (event.key === "Escape" && !composing(event) && takes({ reason: "escape-key", event })) onClose();
    else if (event.metaKey && event.key.toLowerCase() === "y" && canLook) void quickLook();
    else return;
    event.preventDefault();
  };
  useEffect(() => {
    const hear = (event: KeyboardEvent) => onKey.current(event);
    addEventListener("keydown", hear);
    return () => removeEventListener("keydown", hear);
  }, []);

  const sheets = !problem && body?.kind === "sheets" ? body.sheets : [];
  const table = useWhole(sheets[sheet], () => setBody({ kind: "none" }));
  return (
    <section
      ref={root}
      className={styles.preview}
      style={toneStyle(look)}
      role="dialog"
      aria-label={name}
      tabIndex={-1}
    >
      <header className={styles.top} data-drag>
        <h1 title={label}>{name}</h1>
        {table && (
          <span className={styles.count} data-coming={table.expected !== undefined || undefined}>
            {Math.max(0, (table.expected ?? table.count) - 1)} 行
          </span>
        )}
        {reveal && <IconButton name="folderOut" label="在访达中显示" onClick={() => void revealFile()} />}
        {canLook && (
          <IconButton
            name="eye"
            label="快速查看"
            hint={systemKeys("快速查看（⌘Y）")}
            disabled={looking}
            onClick={() => void quickLook()}
          />
        )}
        {save && (
          <IconButton name="download" label="存下来" disabled={saving} onClick={() => void saveFile()} />
        )}
        <IconButton name="close" label="关闭" onClick={onClose} />
      </header>
      {problem || !body ? (
        <p className={styles.said} role={problem ? "alert" : "status"}>
          {problem || "正在打开…"}
        </p>
      ) : (
        <Shown body={body} name={name} table={table}>
          这种文件在这里看不了。
          {canLook && (
            <Button disabled={looking} onClick={() => void quickLook()}>
              {looking ? "正在打开…" : systemKeys("用快速查看打开（⌘Y）")}
            </Button>
          )}
        </Shown>
      )}
      {sheets.length > 1 && (
        <Tabs<number>
          className={styles.tabs}
          label="工作表"
          tabs={sheets.map(({ name }, id) => ({ id, label: name }))}
          chosen={sheet}
          onChoose={setSheet}
        />
      )}
      {waiting}
      {ask && (
        <div className={styles.ask}>
          <AskBar
            placeholder={`关于「${label}」的消息`}
            answer={answer}
            value={question}
            onChange={(text) => {
              begun.set(place, text);
              setQuestion(text);
            }}
            onSubmit={ask}
          />
        </div>
      )}
    </section>
  );
}

/** The first rows of a sheet, and soon all of them; its columns stay as wide as they were. */
function useWhole(sheet: SheetBody | undefined, onFailure: () => void): Table | undefined {
  const [whole, setWhole] = useState<{ of: SheetBody; table: Table }>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for a sheet
  useEffect(() => {
    if (!sheet?.whole) return;
    const { table: first } = sheet;
    let gone = false;
    const idle = requestIdleCallback(
      () =>
        sheet.whole!().then(
          (table) => {
            if (!gone)
              setWhole({ of: sheet, table: { ...table, widths: steady(first.widths, table.widths) } });
          },
          () => !gone && onFailure(),
        ),
      { timeout: 500 },
    );
    return () => {
      gone = true;
      cancelIdleCallback(idle);
    };
  }, [sheet]);
  return whole && whole.of === sheet ? whole.table : sheet?.table;
}

interface ShownProps {
  body: Body;
  name: string;
  /** Of the sheet that is chosen. */
  table?: Table;
  /** What stands here when nothing of the file can be shown. */
  children: ReactNode;
}

function Shown({ body, name, table, children }: ShownProps) {
  switch (body.kind) {
    case "pdf":
      return <iframe className={styles.document} title={name} src={`${body.address}#navpanes=0&view=FitH`} />;
    case "html":
      return (
        <div className={styles.desk}>
          <iframe className={styles.paper} title={name} sandbox="" srcDoc={paper(body.html)} />
        </div>
      );
    case "sheets":
      return table && <Sheet table={table} />;
    case "markdown":
      return (
        <div className={styles.scroller}>
          <Markdown text={body.text} className={styles.words} />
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
