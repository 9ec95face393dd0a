import { type MouseEvent, useState } from "react";
import { type Board, type BoardItem, sessionQuote } from "../../app/model/fences.ts";
import { useActing } from "../kit/acting.ts";
import { Button, IconButton } from "../kit/Button.tsx";
import { Confirm } from "../kit/Confirm.tsx";
import { Icon } from "../kit/Icon.tsx";
import { type MenuItem, type Point, PopMenu } from "../kit/Menu.tsx";
import { usePhone } from "../kit/page.ts";
import { joined } from "./parts/card-texts.ts";
import { Actions, Frame, Head } from "./parts/Frame.tsx";
import { Mark } from "./SessionMark.tsx";
import styles from "./Sessions.module.css";
import { useSettled } from "./settled.ts";

export interface SessionsCardProps {
  board: Board;
  /** The person's next message is for what the text names. */
  onQuote(text: string): void;
  onDraft(text: string): void;
  onSend(text: string): void;
}

const nameOf = ({ title, project, tag }: BoardItem): string => title || project || tag;

/** The coding sessions that wait for the person, and those that run. */
export function SessionsCard({ board, onQuote, onDraft, onSend }: SessionsCardProps) {
  const { waiting, running, projects } = board;
  const phone = usePhone();
  const [menu, setMenu] = useState<{ at: Point; items: MenuItem[] }>();
  const [stopping, setStopping] = useState<BoardItem>();
  const { act } = useActing();

  /** Approves what can be read here; otherwise the person's next message asks for all of it. */
  const approve = (item: BoardItem) => {
    if (item.line && !item.line.endsWith("…")) return onSend(`${item.tag} 批准`);
    onQuote(sessionQuote(item));
    onDraft("先别执行，把等我批准的内容完整发给我");
  };

  const menuOf = (item: BoardItem, runs: boolean): MenuItem[] => [
    { icon: "reply", label: "回复", run: () => onQuote(sessionQuote(item)) },
    ...(item.approve
      ? ([
          { icon: "check", label: "批准", run: () => approve(item) },
          { icon: "close", label: "拒绝", run: () => onSend(`${item.tag} 拒绝`) },
        ] satisfies MenuItem[])
      : []),
    ...(item.approve || runs
      ? ([
          "divider",
          { icon: "stop", label: "让它停下…", danger: true, run: () => setStopping(item) },
        ] satisfies MenuItem[])
      : []),
  ];

  const rows = (title: string, items: readonly BoardItem[], runs: boolean) =>
    items.length > 0 && (
      <section aria-label={title} className={styles.section}>
        <h4>{title}</h4>
        <ul>
          {items.map((item) => (
            <Row
              key={item.tag}
              item={item}
              runs={runs}
              onQuote={() => onQuote(sessionQuote(item))}
              onApprove={() => approve(item)}
              onRefuse={() => onSend(`${item.tag} 拒绝`)}
              onMenu={(at) => setMenu({ at, items: menuOf(item, runs) })}
            />
          ))}
        </ul>
      </section>
    );

  const start = ({ currentTarget }: MouseEvent) => {
    const { right, bottom } = currentTarget.getBoundingClientRect();
    const items = projects.map(
      (project): MenuItem => ({
        icon: "folder",
        label: project,
        run: () => onDraft(`新会话 ${project}：`),
      }),
    );
    setMenu({ at: { x: right, y: bottom + 4 }, items });
  };

  return (
    <Frame label="Claude Code 的会话">
      <Head
        title="Claude Code"
        note={joined(
          waiting.length > 0 && `${waiting.length} 个在等你`,
          running.length > 0 && `${running.length} 个在跑`,
        )}
      >
        <IconButton name="refresh" label="刷新" onClick={() => act("list", async () => onSend("列表"))} />
      </Head>
      {waiting.length + running.length === 0 && <p>没有在跑的会话，也没有在等你的。</p>}
      {rows("在等你", waiting, false)}
      {rows("在跑", running, true)}
      <Actions>
        <small className={styles.hint}>{phone ? "点一下回复" : "点一下回复 · 右键更多"}</small>
        {projects.length > 0 && (
          <Button size={28} icon="plus" aria-haspopup="menu" onClick={start}>
            新会话
          </Button>
        )}
      </Actions>
      {menu && (
        <PopMenu
          at={menu.at}
          items={menu.items}
          align="end"
          label="更多"
          onClose={() => setMenu(undefined)}
        />
      )}
      {stopping && (
        <Confirm
          title="让它停下？"
          action="停下"
          danger
          onConfirm={() => {
            setStopping(undefined);
            onSend(`${stopping.tag} 停`);
          }}
          onCancel={() => setStopping(undefined)}
        >
          「{nameOf(stopping)}」会在做完手上这一步后停下，等你的下一句话。
        </Confirm>
      )}
    </Frame>
  );
}

interface RowProps {
  item: BoardItem;
  runs: boolean;
  onQuote(): void;
  onApprove(): void;
  onRefuse(): void;
  onMenu(at: Point): void;
}

function Row({ item, runs, onQuote, onApprove, onRefuse, onMenu }: RowProps) {
  const { tag, project, ago, line, approve } = item;
  const settled = useSettled(item);
  // A second press may count for what the session asks next.
  const { act } = useActing();
  return (
    <li
      className={styles.row}
      onContextMenu={(event) => {
        event.preventDefault();
        event.stopPropagation();
        onMenu({ x: event.clientX, y: event.clientY });
      }}
    >
      <button type="button" className={styles.main} title="回复这个会话" onClick={onQuote}>
        <Mark tone={runs ? "running" : "waiting"}>
          {!runs && (approve ? <Icon name="hand" size={14} /> : "?")}
        </Mark>
        <span className={styles.words}>
          <b>{nameOf(item)}</b>
          <small>{joined(project, tag, ago)}</small>
          {line && <span>{line}</span>}
        </span>
      </button>
      <IconButton
        name="more"
        label="更多"
        aria-haspopup="menu"
        onClick={({ currentTarget }) => {
          const { right, bottom } = currentTarget.getBoundingClientRect();
          onMenu({ x: right, y: bottom + 4 });
        }}
      />
      {approve && (
        <div className={styles.decide}>
          <Button size={28} early={!settled} onClick={() => act("拒绝", async () => onRefuse())}>
            拒绝
          </Button>
          <Button size={28} tone="main" early={!settled} onClick={() => act("批准", async () => onApprove())}>
            批准
          </Button>
        </div>
      )}
    </li>
  );
}
