import { ageText, openPage, type Page, share, shareHint, usePages } from "../cards/pages.ts";
import { useActing } from "../kit/acting.ts";
import { Copy } from "../kit/Copy.tsx";
import { Icon } from "../kit/Icon.tsx";
import { useMember, usePage } from "../kit/page.ts";
import styles from "./Panel.module.css";
import { Problem, Section } from "./Section.tsx";

/** The web pages that a Bot has made. */
export const PagesSection = ({ pages }: { pages: readonly Page[] }) =>
  pages.length > 0 && (
    <Section title="网页">
      {pages.map((page) => (
        <PageRow key={page.id} page={page} />
      ))}
    </Section>
  );

function PageRow({ page }: { page: Page }) {
  const { host } = usePage();
  const member = useMember();
  const { put, fresh } = usePages();
  const { problem, act } = useActing();
  const shared = async () => {
    let address = "";
    await act("share", async () => {
      const changed = await share(host, page.id, true);
      put(changed);
      address = changed.shareUrl ?? "";
    });
    if (!address) throw new Error("not shared");
    return address;
  };
  return (
    <>
      <div className={styles.row}>
        <Icon name="globe" size={16} />
        <button
          type="button"
          className={styles.words}
          title="打开"
          onClick={() => void act("open", () => openPage(page, fresh))}
        >
          <b>{page.title}</b>
          <span>
            {ageText(page.updatedAt)}
            {page.shared && " · 已分享"}
          </span>
        </button>
        {(page.shared || !member) && (
          <Copy
            size={28}
            className={styles.shy}
            aria-description={page.title}
            title={page.shared ? undefined : shareHint}
            text={page.shared ? (page.shareUrl ?? "") : shared}
          >
            {page.shared ? "拷贝链接" : "分享"}
          </Copy>
        )}
      </div>
      <Problem text={problem} />
    </>
  );
}
