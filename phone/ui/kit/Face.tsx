import { type Bot, rosterOf } from "../../../src/renderer/app/model/bots.ts";
import { Avatar } from "../../../src/renderer/ui/kit/Avatar.tsx";
import { Stack } from "../../../src/renderer/ui/kit/Stack.tsx";
import { useStore } from "../../store/store.ts";

interface FaceProps {
  bot: Bot;
  size?: number;
  busy?: boolean;
}

/** The face of a Bot, or of a room. */
export function Face({ bot: { look, members }, size, busy }: FaceProps) {
  const [looks] = useStore(({ bots }) => members?.flatMap((id) => rosterOf(bots).get(id)?.look ?? []));
  return looks ? <Stack looks={looks} size={size} /> : <Avatar look={look} size={size} busy={busy} />;
}
