import type { Bot } from "../../app/model/bots.ts";
import { rosterOf } from "../../app/model/bots.ts";
import type { Cue, Mood } from "../../app/model/mood.ts";
import { useStore } from "../../app/store/store.ts";
import { Avatar } from "../kit/Avatar.tsx";
import { Stack } from "../kit/Stack.tsx";

interface FaceProps {
  bot: Bot;
  size?: number;
  mood?: Mood | Cue;
}

/** The face of a Bot, or of a room. */
export function Face({ bot: { look, members }, size, mood }: FaceProps) {
  if (members) return <RoomFace members={members} size={size} />;
  return <Avatar look={look} size={size} mood={mood} />;
}

/** Shows the members that still exist. */
function RoomFace({ members, size }: { members: readonly string[]; size?: number }) {
  const [looks] = useStore(({ bots }) => members.flatMap((id) => rosterOf(bots).get(id)?.look ?? []));
  return <Stack looks={looks} size={size} />;
}
