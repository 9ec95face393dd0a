import type { ReactNode } from "react";
import { parseRoute } from "../../../app/route.ts";
import { Avatar } from "../../kit/Avatar.tsx";
import { classes } from "../../kit/classes.ts";
import { useBot, usePage } from "../../kit/page.ts";
import styles from "./Link.module.css";
import { mentionColor } from "./links.ts";
import { WebLink } from "./WebLink.tsx";

interface LinkProps {
  /** Empty where the text's own may not be followed. */
  href: string;
  title?: string;
  children: ReactNode;
}

/** A link of a text: to a Bot, to a place in the application, to a page, or to anything else. */
export function Link({ href, title, children }: LinkProps) {
  const { follow } = usePage();
  const to = parseRoute(href);
  if (to?.kind === "bot")
    return (
      <Mention id={to.id} href={href}>
        {children}
      </Mention>
    );
  if (to) {
    return (
      <button type="button" className={styles.chip} onClick={() => follow(href)}>
        <Sliders />
        {children}
      </button>
    );
  }
  // Beside the page that shows the text nothing stands that a relative address could name, and no text joins a gateway.
  if (!URL.canParse(href) || /^halvexbot:/i.test(href)) return <span title={title}>{children}</span>;
  if (/^https?:/i.test(href))
    return (
      <WebLink href={href} title={title}>
        {children}
      </WebLink>
    );
  return (
    <a className={styles.link} href={href} title={title} target="_blank" rel="noreferrer">
      {children}
    </a>
  );
}

function Mention({ id, href, children }: { id: string; href: string; children: ReactNode }) {
  const { follow } = usePage();
  const bot = useBot(id);
  return (
    <button
      type="button"
      className={classes("mention", styles.mention)}
      style={{ color: bot && mentionColor(bot.look) }}
      onClick={() => follow(href)}
    >
      {bot && <Avatar look={bot.look} size={16} />}
      <span className={styles.name}>{bot?.name ?? children}</span>
    </button>
  );
}

const Sliders = () => (
  <svg
    width="12"
    height="12"
    viewBox="0 0 12 12"
    fill="none"
    stroke="currentColor"
    strokeLinecap="round"
    aria-hidden="true"
  >
    <path d="M1 3.5h4.2M8.8 3.5H11M1 8.5h1.7M6.3 8.5H11" />
    <circle cx="7" cy="3.5" r="1.6" />
    <circle cx="4.5" cy="8.5" r="1.6" />
  </svg>
);
