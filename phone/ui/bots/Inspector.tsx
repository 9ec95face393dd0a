import { useEffect } from "react";
import { useStore } from "../../store/store.ts";
import { BotProfile } from "./BotProfile.tsx";
import { RoomProfile } from "./RoomProfile.tsx";

interface InspectorProps {
  id: string;
  /** The page to open at. */
  page?: "files";
  /** Goes on in its chat. */
  onTalk(): void;
  onClose(): void;
}

/** What a Bot or a room is, and how that can be changed. */
export function Inspector({ id, page, onTalk, onClose }: InspectorProps) {
  const [bot] = useStore(({ bots }) => bots.find((one) => one.id === id));
  const gone = bot === undefined;
  useEffect(() => {
    if (gone) onClose();
  }, [gone, onClose]);
  if (!bot) return null;
  return bot.room ? (
    <RoomProfile key={id} bot={bot} onClose={onClose} />
  ) : (
    <BotProfile key={`${id} ${page}`} bot={bot} first={page ?? "home"} onTalk={onTalk} onClose={onClose} />
  );
}
