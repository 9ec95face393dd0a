import { ageText, openPage, type Page, share, usePages } from "../cards/pages.ts";
import { Copy } from "../kit/Copy.tsx";
import { Icon } from "../kit/Icon.tsx";
import { usePage } from "../kit/page.ts";
import styles from "./Panel.module.css";
import { Section } from "./Section.tsx";

/** The web pages that a Bot has made. */
export function PagesSection({ pages }: { pages: readonly Page[] }) {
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
          <Icon name="globe" size={16} />
          <button
            type="button"
            className={styles.words}
            title="打开"
            onClick={() => void openPage(page, fresh).catch(() => {})}
          >
            <b>{page.title}</b>
            <span>
              {ageText(page.updatedAt)}
              {page.shared && " · 已分享"}
            </span>
          </button>
          <Copy
            size={28}
            className={styles.shy}
            aria-description={page.title}
            text={page.shared ? (page.shareUrl ?? "") : () => shared(page)}
          >
            {page.shared ? "拷贝链接" : "分享"}
          </Copy>
        </div>
      ))}
    </Section>
  );
}
