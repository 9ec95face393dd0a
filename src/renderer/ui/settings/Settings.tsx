import { type ReactNode, useEffect, useRef, useState } from "react";
import { isJoined } from "../../../shared/link.ts";
import { useStore } from "../../app/store/store.ts";
import { Icon } from "../kit/Icon.tsx";
import { intoView, useGroupInView } from "../kit/into-view.ts";
import { leave } from "../kit/layers.ts";
import { useMember, usePhone } from "../kit/page.ts";
import { CloseButton, Sheet, SheetFrame } from "../kit/Sheet.tsx";
import { About } from "./About.tsx";
import { Computer } from "./Computer.tsx";
import { General } from "./General.tsx";
import { Permissions } from "./Permissions.tsx";
import { PhoneLink } from "./PhoneLink.tsx";
import styles from "./Settings.module.css";
import { homeOf, ownPages, type PageId, pages } from "./sections.ts";
import { Usage } from "./Usage.tsx";
import { Vault } from "./Vault.tsx";

interface SettingsProps {
  /** The section to open at. */
  focus?: string;
  onClose(): void;
  onGuide?(): void;
  onMemory?(): void;
}

/** Everything that the person sets, page by page. */
export function Settings({ focus, onClose, onGuide, onMemory }: SettingsProps) {
  const [joined] = useStore(({ link }) => isJoined(link));
  const guest = useMember();
  const offered = joined ? pages : pages.filter(({ id }) => ownPages.includes(id));
  const pageOf = (section?: string): PageId => {
    const page = homeOf(section);
    return offered.find(({ id }) => id === page)?.id ?? "general";
  };
  const [target, setTarget] = useState(focus);
  const [shown, setShown] = useState(pageOf(focus));
  const here = usePhone();
  const [phone, setPhone] = useState(false);
  const area = useRef<HTMLDivElement>(null);

  useGroupInView(area, homeOf(target) === shown ? target : undefined);

  const go = (page: PageId, section?: string) => {
    const there = () => {
      setTarget(section);
      setShown(page);
      area.current?.scrollTo({ top: 0 });
    };
    if (page === shown) there();
    else leave(there);
  };
  const opened = useRef(focus);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a link that comes while the sheet is open
  useEffect(() => {
    if (opened.current === focus) return;
    opened.current = focus;
    go(pageOf(focus), focus);
  }, [focus]);

  const contents: Record<PageId, () => ReactNode> = {
    general: () => <General onGuide={onGuide} onMemory={onMemory} />,
    computer: () => <Computer />,
    permissions: () => <Permissions />,
    vault: () => <Vault />,
    usage: () => <Usage />,
    about: () => <About />,
  };

  return (
    <Sheet label="设置" onClose={onClose} asks={{ title: "不保存就离开？", action: "不保存" }}>
      <SheetFrame className={styles.frame} width={820}>
        <nav className={styles.pages} aria-label="设置">
          {offered.map(({ id, title, icon }) => (
            <button
              key={id}
              // In a narrow window the pages stand in a row that scrolls.
              ref={id === shown ? intoView : undefined}
              type="button"
              aria-current={id === shown ? "page" : undefined}
              onClick={() => go(id)}
            >
              <Icon name={icon} size={14} />
              {title}
            </button>
          ))}
          <span className={styles.gap} />
          {joined && !guest && !here && (
            <button type="button" onClick={() => setPhone(true)}>
              <Icon name="phone" size={14} />
              连接手机
            </button>
          )}
        </nav>
        <section className={styles.page}>
          <header>
            <h1>{pages.find(({ id }) => id === shown)?.title}</h1>
            <CloseButton />
          </header>
          <div className={styles.area} ref={area} key={shown}>
            {contents[shown]()}
          </div>
        </section>
      </SheetFrame>
      {phone && <PhoneLink onClose={() => setPhone(false)} />}
    </Sheet>
  );
}
