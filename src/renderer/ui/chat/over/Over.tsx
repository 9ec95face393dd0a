import type { Bot } from "../../../app/model/bots.ts";
import { needed } from "../../kit/needed.tsx";
import { opened } from "../../kit/opened.tsx";
import { WordsOf } from "../../kit/words.ts";
import { jumpToDay } from "../jumps.ts";
import { useView, useViewState } from "../view.ts";
import type { MenusProps } from "./Menus.tsx";

const Menus = needed<MenusProps>(async () => (await import("./Menus.tsx")).Menus);
const DayJump = opened(async () => (await import("./DayJump.tsx")).DayJump);
const Versions = opened(async () => (await import("./Versions.tsx")).Versions);
const Rename = opened(async () => (await import("./Rename.tsx")).Rename);
const RemoveEntry = opened(async () => (await import("../../entry/RemoveEntry.tsx")).RemoveEntry);
const ShareTemplate = opened(async () => (await import("./ShareTemplate.tsx")).ShareTemplate);
const StartAfresh = opened(async () => (await import("./StartAfresh.tsx")).StartAfresh);
const Meetings = opened(async () => (await import("../../meetings/MeetingsSheet.tsx")).MeetingsSheet);
const RoutineSheet = opened(async () => (await import("../../routines/RoutineSheet.tsx")).RoutineSheet);
const ThreadStart = opened(async () => (await import("../../threads/ThreadStart.tsx")).ThreadStart);

/** What is open over the chat. */
export function OverChat({ bot }: { bot: Bot }) {
  const view = useView();
  const over = useViewState("over");
  if (!over) return null;
  // What is chosen may have opened the next.
  const onClose = () => view.get().over === over && view.set({ over: undefined });
  switch (over.kind) {
    case "days":
      return (
        <DayJump
          chat={view.chat}
          load={() => view.store.talkDays(view.chat)}
          near={over.near}
          onPick={(day) => {
            onClose();
            jumpToDay(view, day);
          }}
          onClose={onClose}
        />
      );
    case "routine":
      return <RoutineSheet bot={view.chat} routine={over.id} onClose={onClose} />;
    case "thread":
      return (
        <WordsOf value={`${view.chat} ${over.source.id}`}>
          <ThreadStart bot={view.chat} source={over.source} onClose={onClose} />
        </WordsOf>
      );
    case "versions":
      return <Versions bot={view.chat} onClose={onClose} />;
    case "rename":
      return <Rename bot={bot} onClose={onClose} />;
    case "share":
      return <ShareTemplate onClose={onClose} />;
    case "fresh":
      return <StartAfresh bot={bot} carry={over.carry} onClose={onClose} />;
    case "remove":
      return <RemoveEntry bot={bot} onClose={onClose} />;
    case "meetings":
      return <Meetings chat={view.chat} onClose={onClose} onOpen={view.openChat} />;
    default:
      return <Menus over={over} onClose={onClose} />;
  }
}
