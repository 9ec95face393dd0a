import type { ComponentType, ReactNode } from "react";
import { Icon } from "../kit/Icon.tsx";
import { usePage } from "../kit/page.ts";
import styles from "./PagesSection.module.css";
import { ageText, openPage, type Page, share, usePages } from "./pages.ts";
import { Copy } from "./parts/Copy.tsx";
import { joined } from "./parts/words.ts";

export interface PagesSectionProps {
  pages: readonly Page[];
  /** The frame of a section in the panel around it. */
  Section: ComponentType<{ title: string; children: ReactNode }>;
}

/** The web pages of one Bot. */
export function PagesSection({ pages, Section }: PagesSectionProps) {
  const { host } = usePage();
  const { put, fresh } = usePages();
  if (pages.length === 0) return null;
  const shared = async (page: Page) => {
    const changed = await share(host, page.id, true);
    put(changed);
    return changed.shareUrl ?? "";
  };
  return (
    <Section title="网页">
      {pages.map((page) => (
        <div key={page.id} className={styles.row}>
          <Icon name="globe" />
          <button
            type="button"
            className={styles.open}
            title="打开"
            onClick={() => openPage(page, fresh).catch(() => {})}
          >
            <span>{page.title}</span>
            <small>{joined(ageText(page.updatedAt), page.shared && "已分享")}</small>
          </button>
          <Copy
            size={28}
            className={styles.share}
            text={page.shared ? (page.shareUrl ?? "") : () => shared(page)}
          >
            {page.shared ? "拷贝链接" : "分享"}
          </Copy>
        </div>
      ))}
    </Section>
  );
}
