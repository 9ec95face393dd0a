import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from "react";
import type { LocalSettings } from "../../../shared/records.ts";
import { appOf } from "../../app/connectors.ts";
import { useDirectory } from "../../app/directory.ts";
import { useSignIns } from "../../app/sign-ins.ts";
import { useOps } from "../../app/store/store.ts";
import { leave } from "../kit/layers.ts";
import { macAbilities } from "../kit/mac.ts";
import { CloseButton, Sheet, SheetFrame } from "../kit/Sheet.tsx";
import styles from "./Apps.module.css";
import { Browse } from "./Browse.tsx";
import { Connected } from "./Connected.tsx";
import { Custom } from "./Custom.tsx";
import { Detail } from "./Detail.tsx";

interface AppsProps {
  /** The app to open at, or "connected". */
  start?: string;
  onClose(): void;
}

/** What the sheet shows. A server of the person's own may be named like an app. */
type AppsView = "browse" | "custom" | "connected" | { id: string; server?: boolean };

/** The apps, servers and parts of this Mac that the Bots can use. */
export function Apps({ start, onClose }: AppsProps) {
  const { host } = useOps();
  const [view, setView] = useState<AppsView>(
    start === undefined ? "browse" : start === "connected" ? start : { id: start },
  );
  const [query, setQuery] = useState("");
  const [category, setCategory] = useState("全部");
  const scroller = useRef<HTMLDivElement>(null);
  const [local, setLocal] = useState<LocalSettings>();
  const { known, problem, servers, reload } = useDirectory(host);
  const signIns = useSignIns(host);

  useEffect(() => {
    if (macAbilities) host.local().then(setLocal, () => {});
  }, [host]);

  const keepBrowsed = useWayBack(scroller, view);
  const browse = () => leave(() => setView("browse"));
  const open = (next: AppsView) => {
    keepBrowsed();
    setView(next);
  };
  const openApp = (id: string, server = false) => open({ id, server });
  const switchAbility = async (id: string, on: boolean) =>
    setLocal(await host.setLocal({ channels: { [id]: on } }));

  const content = () => {
    if (view === "browse")
      return (
        <Browse
          directory={known}
          problem={problem}
          servers={servers}
          local={local}
          query={query}
          onQuery={setQuery}
          category={category}
          onCategory={setCategory}
          onOpen={openApp}
          onCustom={() => open("custom")}
          onConnected={() => open("connected")}
          onAbility={switchAbility}
        />
      );
    if (view === "custom")
      return (
        <Custom
          signIns={signIns}
          onBack={browse}
          onDone={(watched) => {
            reload();
            if (watched) setView("connected");
          }}
        />
      );
    if (view === "connected")
      return (
        <Connected
          connections={known?.connections}
          problem={problem}
          servers={servers}
          local={local}
          onBack={browse}
          onOpen={openApp}
          onChanged={reload}
        />
      );
    if (!known) return null;
    const { id, server } = view;
    const { catalog, connections } = server ? { catalog: [], connections: [] } : known;
    const link = connections.find((one) => one.id === id);
    const app = link ? appOf(link) : id;
    return (
      <Detail
        key={id}
        id={id}
        problem={problem}
        signIns={signIns}
        entry={catalog.find((one) => one.id === app)}
        link={link}
        accounts={connections.filter((one) => appOf(one) === app)}
        alternate={catalog.find(({ alternateOf }) => alternateOf === id)}
        servers={servers}
        onOpen={openApp}
        onBack={browse}
        onChanged={reload}
      />
    );
  };

  return (
    <Sheet label="连接应用" onClose={onClose} onEscape={view === "browse" ? undefined : browse}>
      <SheetFrame width={760} className={styles.frame}>
        <CloseButton className={styles.close} />
        <div ref={scroller} className={styles.view}>
          {content()}
        </div>
      </SheetFrame>
    </Sheet>
  );
}

/** Where the person was among all apps, and which they looked at: they find both again when they come back. */
function useWayBack(scroller: RefObject<HTMLElement | null>, view: AppsView): () => void {
  const browsing = view === "browse";
  const left = useRef({ top: 0, at: -1, value: "" });
  const buttons = () => Array.from(scroller.current?.querySelectorAll("button") ?? []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each page begins at its top
  useLayoutEffect(() => {
    const { top, at, value } = left.current;
    // The sheet itself comes a moment later.
    if (scroller.current) scroller.current.scrollTop = browsing ? top : 0;
    if (!browsing || !value) return;
    // An app that is connected by now is recommended no more.
    const all = buttons();
    const pressed = all[at]?.value === value ? all[at] : all.findLast((button) => button.value === value);
    pressed?.focus();
  }, [view]);
  return () => {
    if (!browsing) return;
    const pressed = document.activeElement as HTMLButtonElement;
    left.current = { top: scroller.current!.scrollTop, at: buttons().indexOf(pressed), value: pressed.value };
  };
}
