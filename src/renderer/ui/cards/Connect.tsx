import { Button } from "../kit/Button.tsx";
import { appLogos } from "../kit/logos.ts";
import { usePage } from "../kit/page.ts";
import styles from "./Connect.module.css";
import type { CardProps } from "./card-place.ts";
import { Frame, Head } from "./parts/Frame.tsx";

/** An outside app that the Bot wants to work with. */
export function ConnectCard({ card: { app, name, reason } }: CardProps<"connect">) {
  const { follow } = usePage();
  const logo = Object.hasOwn(appLogos, app) && (
    <span className={styles.logo}>
      <img src={appLogos[app]} alt="" width={22} height={22} draggable={false} />
    </span>
  );
  return (
    <Frame label={`连接 ${name}`}>
      <Head mark={logo || "plug"} title={`连接 ${name}`} note={reason}>
        <Button tone="main" onClick={() => follow(`halvexbot://apps?id=${encodeURIComponent(app)}`)}>
          连接
        </Button>
      </Head>
    </Frame>
  );
}
