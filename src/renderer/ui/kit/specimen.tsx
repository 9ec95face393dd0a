import { createRoot } from "react-dom/client";
import "./tokens.css";
import "./base.css";
import { type ReactNode, useEffect, useState } from "react";
import { AvatarLab } from "./AvatarLab.tsx";
import { Avatars } from "./AvatarSpecimen.tsx";
import { useActing } from "./acting.ts";
import { Button, IconButton } from "./Button.tsx";
import { Confirm } from "./Confirm.tsx";
import { Empty } from "./Empty.tsx";
import { Field } from "./Field.tsx";
import { Hint } from "./Hint.tsx";
import { Icon, type IconName } from "./Icon.tsx";
import { drawings, lines } from "./icons.tsx";
import { MacIcon } from "./MacIcon.tsx";
import { type MenuItem, type Point, PopMenu } from "./Menu.tsx";
import { Peek } from "./Peek.tsx";
import { BlurHold, FadeImg } from "./Picture.tsx";
import { type PageAccess, PageOf } from "./page.ts";
import { usePaneResize } from "./pane.tsx";
import { Choice, Group, LoadingGroup, Row, Switch } from "./Settings.tsx";
import { CloseButton, Sheet, SheetFrame } from "./Sheet.tsx";
import { SkeletonRows } from "./Skeleton.tsx";
import styles from "./specimen.module.css";

const query = new URLSearchParams(location.search);
document.documentElement.dataset.theme = query.get("theme") ?? "system";

/** With "?only=浮层", one section alone. */
function Section({ title, children }: { title: string; children: ReactNode }) {
  if ((query.get("only") ?? title) !== title) return null;
  return (
    <section className={styles.section} id={title}>
      <h2>{title}</h2>
      {children}
    </section>
  );
}

function Icons({ size }: { size: number }) {
  return (
    <div className={styles.icons}>
      {(Object.keys({ ...lines, ...drawings }) as IconName[]).map((name) => (
        <div key={name} className={styles.icon}>
          <Icon name={name} size={size} />
          <small>{name}</small>
        </div>
      ))}
    </div>
  );
}

const abilities = "calendar reminders notes obsidian messages mail location shell screen vault meeting".split(
  " ",
);

function Buttons() {
  const tones = ["main", "quiet", "danger", "bare"] as const;
  return (
    <>
      {([36, 32, 28] as const).map((size) => (
        <div key={size} className={styles.line}>
          {tones.map((tone) => (
            <Button key={tone} tone={tone} size={size}>
              {{ main: "开始对话", quiet: "以后再说", danger: "删除", bare: "了解更多" }[tone]}
            </Button>
          ))}
          <Button size={size} icon="plus">
            新建 Bot
          </Button>
          <Button tone="main" size={size} disabled>
            保存
          </Button>
        </div>
      ))}
      <div className={styles.line}>
        <IconButton name="sidebar" label="收起边栏" />
        <IconButton name="search" label="搜索" />
        <IconButton name="more" label="更多" />
        <IconButton name="close" label="关闭" size={24} iconSize={14} />
        <IconButton name="send" label="发送" disabled />
      </div>
    </>
  );
}

/** What a press does: how often, and what came of it. */
function Acts() {
  const [there, setThere] = useState(true);
  const [told, tell] = useState("");
  const [log, setLog] = useState<string[]>([]);
  const add = (word: string) => setLog((before) => [...before, word]);
  return (
    <PageOf value={{ tell } as PageAccess}>
      {there && <Act onAct={add} />}
      <Button id="leave" onClick={() => setThere(false)}>
        走开
      </Button>
      <output id="acts">{log.join(" ")}</output>
      <output id="told">{told}</output>
    </PageOf>
  );
}

function Act({ onAct }: { onAct(word: string): void }) {
  const { busy, problem, act } = useActing();
  const work = (ms: number, fails: boolean) => async () => {
    onAct("做");
    if (ms > 0) await new Promise((done) => setTimeout(done, ms));
    if (fails) throw new Error("断了");
  };
  const press = (name: string, ms: number, fails = false) => (
    <Button id={name} onClick={() => void act(name, work(ms, fails), () => onAct("好"), "没做成")}>
      {name}
    </Button>
  );
  return (
    <div className={styles.line}>
      {press("quick", 0)}
      {press("slow", 500)}
      {press("broken", 500, true)}
      <span id="busy">{busy}</span>
      <span id="problem">{problem}</span>
    </div>
  );
}

const items: MenuItem[] = [
  { icon: "pin", label: "置顶" },
  { icon: "unread", label: "标为未读" },
  { icon: "rename", label: "重命名", hint: "F2" },
  {
    icon: "folder",
    label: "移到分组",
    items: [
      { icon: "folder", label: "工作" },
      { icon: "folder", label: "生活" },
      "divider",
      { icon: "folderPlus", label: "新建分组" },
    ],
  },
  { icon: "window", label: "在新窗口打开", disabled: true },
  "divider",
  { icon: "trash", label: "删除", danger: true },
];

function Layers() {
  const [menu, setMenu] = useState<Point>();
  const [open, setOpen] = useState(query.get("open"));
  const [renaming, setRenaming] = useState(false);
  const [inner, setInner] = useState(false);
  const [name, setName] = useState("");
  const [said, say] = useState("");
  // What a dialog is about may be over elsewhere.
  useEffect(() => {
    const end = () => setOpen(null);
    addEventListener("over", end);
    return () => removeEventListener("over", end);
  }, []);
  const rows = items.map((item) =>
    item === "divider"
      ? item
      : {
          ...item,
          run: () => {
            say(item.label);
            if (item.label === "重命名") setRenaming(true);
            if (item.label === "删除") setOpen("confirm");
          },
        },
  );
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: as a row of the sidebar would
    <div
      className={styles.line}
      onContextMenu={(event) => {
        event.preventDefault();
        setMenu({ x: event.clientX, y: event.clientY });
      }}
    >
      <Button
        id="menu"
        onClick={(event) => {
          const box = event.currentTarget.getBoundingClientRect();
          setMenu({ x: box.left, y: box.bottom });
        }}
      >
        菜单
      </Button>
      <Button id="sheet" onClick={() => setOpen("sheet")}>
        面板
      </Button>
      <Button id="confirm" onClick={() => setOpen("confirm")}>
        确认
      </Button>
      <Hint label="按住 ⌥ 可以多选">
        <Button id="hint">提示</Button>
      </Hint>
      <Peek content="写作助手：正在整理周报，还剩两段。" disabled={menu !== undefined}>
        <Button id="peek">悬停卡片</Button>
      </Peek>
      {renaming && (
        <Field
          id="rename"
          defaultValue="写作助手"
          autoFocus
          onBlur={() => setRenaming(false)}
          onEnter={() => {
            say("改名");
            setRenaming(false);
          }}
          style={{ width: 160 }}
        />
      )}
      <output id="said">{said}</output>
      {menu && <PopMenu at={menu} items={rows} label="Bot 菜单" onClose={() => setMenu(undefined)} />}
      {open === "sheet" && (
        <Sheet
          label="示例面板"
          onClose={() => setOpen(null)}
          onEscape={inner ? () => setInner(false) : undefined}
        >
          <SheetFrame width={480} className={styles.sheet}>
            <header>
              <h2>{inner ? "里面一层" : "示例面板"}</h2>
              <CloseButton />
            </header>
            <Field
              id="name"
              placeholder="给它起个名字"
              data-unsaved={name || undefined}
              value={name}
              onChange={({ target }) => setName(target.value)}
            />
            <Controls />
            <div className={styles.end}>
              <Button id="inner" onClick={() => setInner(!inner)}>
                {inner ? "返回" : "进去"}
              </Button>
              <Button id="sheet-menu" onClick={(event) => setMenu({ x: event.clientX, y: event.clientY })}>
                菜单
              </Button>
              <Button tone="main" onClick={() => setOpen(null)}>
                好
              </Button>
            </div>
          </SheetFrame>
        </Sheet>
      )}
      {open === "confirm" && (
        <Confirm
          title="删除「写作助手」？"
          action="删除"
          danger
          onConfirm={() => {
            say("删了");
            setOpen(null);
          }}
          onCancel={() => setOpen(null)}
        >
          它的对话、记忆和文件都会一起删掉，找不回来。
        </Confirm>
      )}
    </div>
  );
}

const models = [
  { value: "auto", label: "自动选择" },
  { value: "fast", label: "更快" },
  { value: "deep", label: "想得更久" },
];

function Controls() {
  const [on, setOn] = useState(true);
  const [model, setModel] = useState("auto");
  return (
    <Group title="通用" note="改动马上生效，也会带到你的其他设备上。">
      <Row title="完成时通知我" note="窗口在前面时不打扰">
        <Switch label="完成时通知我" checked={on} onChange={setOn} />
      </Row>
      <Row title="模型">
        <Choice label="模型" value={model} options={models} onChange={setModel} />
      </Row>
      <Row title="清空记忆" tone="danger">
        <Button size={28}>清空…</Button>
      </Row>
    </Group>
  );
}

const picture =
  "data:image/svg+xml," +
  encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" width="240" height="160"><linearGradient id="a"><stop stop-color="#fb8"/><stop offset="1" stop-color="#68f"/></linearGradient><rect width="240" height="160" fill="url(#a)"/><circle cx="170" cy="60" r="26" fill="#fff"/></svg>`,
  );

function Pane() {
  const [stored, store] = useState<number>();
  const [closed, close] = useState(false);
  const { width, handle } = usePaneResize({
    stored,
    onStore: store,
    sidebar: 264,
    base: 320,
    min: 280,
    collapseBelow: 244,
    onCollapse: () => close(true),
    label: "调整详情面板大小",
  });
  return (
    <aside className={styles.pane} style={{ width }}>
      {handle}
      {closed ? "关上了" : width}
    </aside>
  );
}

function Specimen() {
  if (query.has("lab")) return <AvatarLab />;
  if (query.has("icon"))
    return (
      <main className={styles.page}>
        <Section title="图标">
          <Icons size={Number(query.get("icon"))} />
        </Section>
      </main>
    );
  return (
    <main className={styles.page}>
      <Section title="按钮">
        <Buttons />
      </Section>
      <Section title="浮层">
        <Layers />
      </Section>
      <Section title="动作">
        <Acts />
      </Section>
      <div className={styles.columns}>
        <Section title="设置">
          <Controls />
        </Section>
        <Section title="读取中">
          <LoadingGroup title="通用" />
          <SkeletonRows count={3} />
        </Section>
        <Section title="空">
          <Empty icon="thread" title="还没有对话" note="和它说第一句话，它会记住你喜欢怎么做事。">
            <Button tone="main">开始</Button>
          </Empty>
        </Section>
        <Section title="图片">
          <div className={styles.line}>
            <BlurHold thumb="none" style={{ width: 120, height: 80, borderRadius: 9 }} />
            <FadeImg src={picture} width={120} height={80} style={{ borderRadius: 9 }} />
          </div>
        </Section>
      </div>
      <Section title="本机能力">
        <div className={styles.line}>
          {abilities.map((id) => (
            <MacIcon key={id} id={id} size={40} />
          ))}
          {abilities.map((id) => (
            <MacIcon key={id} id={id} size={20} />
          ))}
        </div>
      </Section>
      <Section title="头像">
        <Avatars />
      </Section>
      <Section title="图标">
        <Icons size={16} />
      </Section>
      <Pane />
    </main>
  );
}

const root = document.getElementById("root");
if (root) createRoot(root).render(<Specimen />);
