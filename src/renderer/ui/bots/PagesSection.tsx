import { ShareButton } from "../cards/Page.tsx";
import { ageText, openPage, type Page, usePages } from "../cards/pages.ts";
import { useActing } from "../kit/acting.ts";
import { Icon } from "../kit/Icon.tsx";
import { useMember } from "../kit/page.ts";
import styles from "./Panel.module.css";
import { Problem, Section } from "./Section.tsx";

/** The web pages that a Bot has made. */
export function PagesSection({ pages }: { pages: readonly Page[] }) {
  const member = useMember();
  if (pages.length === 0) return null;
  return (
    <Section title="网页">
      {pages.map((page) => (
        <PageRow key={page.id} page={page} />
      ))}
      {!member && <p className={styles.note}>分享之后，任何拿到链接的人都能打开。</p>}
    </Section>
  );
}

function PageRow({ page }: { page: Page }) {
  const { put, fresh } = usePages();
  const opening = useActing();
  const sharing = useActing();
  return (
    <>
      <div className={styles.row}>
        <Icon name="globe" size={16} />
        <button
          type="button"
          className={styles.words}
          title="打开"
          onClick={() => void opening.act("open", () => openPage(page, fresh))}
        >
          <b>{page.title}</b>
          <span>
            {ageText(page.updatedAt)}
            {page.shared && " · 已分享"}
          </span>
        </button>
        <span className={page.shared ? styles.answers : styles.shy}>
          <ShareButton page={page} acting={sharing} size={28} onChange={put} />
        </span>
      </div>
      <Problem text={opening.problem || sharing.problem} />
    </>
  );
}
