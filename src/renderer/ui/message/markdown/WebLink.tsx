import { type ReactNode, useEffect, useState } from "react";
import type { LinkPreview } from "../../../../shared/records.ts";
import { Glyph, Icon } from "../../kit/Icon.tsx";
import { PeekAt, useRest } from "../../kit/Peek.tsx";
import { usePage } from "../../kit/page.ts";
import { SkeletonBar } from "../../kit/Skeleton.tsx";
import { WebPicture } from "../WebPicture.tsx";
import { bare, faviconOf, hostOf, shortUrl } from "./links.ts";
import { isPersonal } from "./personal.ts";
import styles from "./WebLink.module.css";

/** What is known of the pages that links lead to, by the address in the text. */
const previews = new Map<string, LinkPreview>();

interface WebLinkProps {
  href: string;
  title?: string;
  children: ReactNode;
}

/** A link to a page; resting the pointer on it shows the page's card. */
export function WebLink({ href, title, children }: WebLinkProps) {
  const rest = useRest();
  const short = bare(href, children);
  return (
    <>
      <a
        className={styles.link}
        href={href}
        title={title}
        target="_blank"
        rel="noreferrer"
        data-copy={short ? href : undefined}
        {...rest.trigger}
      >
        <LinkMark href={href} icon={previews.get(href)?.icon} />
        {short ? shortUrl(href) : children}
      </a>
      {rest.open && (
        <PeekAt rest={rest} side="top" frame={{ width: 300, padding: 0 }}>
          <LinkCard href={href} fallback={typeof children === "string" ? children : hostOf(href) || href} />
        </PeekAt>
      )}
    </>
  );
}

interface LinkMarkProps {
  href: string;
  /** The address of the page's own icon. */
  icon?: string;
  size?: number;
  globe?: number;
}

/** The icon of a link's site, or a globe. */
function LinkMark({ href, icon, size = 14, globe = 18 }: LinkMarkProps) {
  const [failed, setFailed] = useState<readonly string[]>([]);
  const shown = [faviconOf(href), icon].find((address) => address && !failed.includes(address));
  if (!shown) {
    return (
      <span className={styles.globe} aria-hidden="true">
        <Glyph name="globe" size={globe} stroke={globe > 14 ? 1.05 : 1.2} />
      </span>
    );
  }
  const fail = () => setFailed((before) => [...before, shown]);
  return (
    <img
      className={styles.mark}
      src={shown}
      width={size}
      height={size}
      alt=""
      loading="lazy"
      draggable={false}
      onError={fail}
      onLoad={({ currentTarget: { naturalWidth, naturalHeight } }) => {
        if (naturalWidth <= 1 || naturalHeight <= 1) fail();
      }}
    />
  );
}

/** Whose page it is tells the end of the host: however long that is, it is cut off at its front. */
function Address({ of: address }: { of: string }) {
  if (!URL.canParse(address)) return <span className={styles.path}>{address}</span>;
  const { host, pathname, search, hash } = new URL(address);
  return (
    <>
      <span className={styles.host}>
        <bdi dir="ltr">{host}</bdi>
      </span>
      <span className={styles.path}>{pathname === "/" ? "" : pathname + search + hash}</span>
    </>
  );
}

interface LinkCardProps {
  href: string;
  /** The title where the page tells none. */
  fallback: string;
}

/** What a page says of itself. It is fetched for that, unless a look might already do something there. */
function LinkCard({ href, fallback }: LinkCardProps) {
  const { host } = usePage();
  const [preview, setPreview] = useState(previews.get(href));
  const personal = isPersonal(href);
  const [failed, setFailed] = useState(personal);
  useEffect(() => {
    if (personal || previews.has(href)) return;
    let gone = false;
    host.preview(href).then(
      (answer) => {
        previews.set(href, answer);
        if (!gone) setPreview(answer);
      },
      () => !gone && setFailed(true),
    );
    return () => {
      gone = true;
    };
  }, [host, href, personal]);

  // A page may send whoever looks for this card on to another site, and not the person.
  const address = preview && hostOf(preview.url) === hostOf(href) ? preview.url : href;
  return (
    <a className={styles.card} href={href} target="_blank" rel="noreferrer">
      <WebPicture className={styles.picture} src={preview?.image} fetched />
      <span className={styles.words}>
        {preview || failed ? (
          <>
            <b>{preview?.title || fallback}</b>
            {preview?.description && <span className={styles.about}>{preview.description}</span>}
          </>
        ) : (
          ["80%", "95%", "60%"].map((width) => <SkeletonBar key={width} width={width} />)
        )}
        <span className={styles.foot}>
          <LinkMark href={address} icon={preview?.icon} size={13} globe={12} />
          <Address of={address} />
          <Icon name="external" size={12} />
        </span>
      </span>
    </a>
  );
}
