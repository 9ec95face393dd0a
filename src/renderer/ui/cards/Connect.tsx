import { Button } from "../kit/Button.tsx";
import { usePage } from "../kit/page.ts";
import { Frame, Head } from "./parts/Frame.tsx";
import type { CardProps } from "./place.ts";

/** An outside app that the Bot wants to work with. */
export function ConnectCard({ card: { app, name, reason } }: CardProps<"connect">) {
  const { follow } = usePage();
  return (
    <Frame label={`连接 ${name}`}>
      <Head mark="plug" title={`连接 ${name}`} note={reason}>
        <Button tone="main" onClick={() => follow(`halvexbot://apps?id=${encodeURIComponent(app)}`)}>
          连接
        </Button>
      </Head>
    </Frame>
  );
}
