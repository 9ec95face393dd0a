import { Avatar } from "../kit/Avatar.tsx";
import { Button } from "../kit/Button.tsx";
import { useBot } from "../kit/page.ts";
import type { CardProps } from "./card-place.ts";
import { Frame, Head } from "./parts/Frame.tsx";

/** A Bot whose chat the person may want to open. */
export function BotCard({ card: { bot: id, note }, place }: CardProps<"bot">) {
  const bot = useBot(id);
  const name = bot?.name ?? "新 Bot";
  return (
    <Frame label={name}>
      <Head mark={bot ? <Avatar look={bot.look} size={36} /> : "plus"} title={name} note={note}>
        <Button disabled={!bot} onClick={() => place.openBot(id)}>
          打开
        </Button>
      </Head>
    </Frame>
  );
}
