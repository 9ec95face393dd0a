/*
 * Turns the one panel value into the component of its kind, or into nothing. The kinds exclude
 * each other, so two never lie over the page together. The guide has no branch here, because App
 * draws it in place of the whole page. The panel's state stays with the caller, and the components
 * change it through the callbacks.
 */
import { opened } from "../../../src/renderer/ui/kit/opened.tsx";
import type { OnChat, OnPanel, Panel } from "./panel.ts";

const Inspector = opened(async () => (await import("../bots/Inspector.tsx")).Inspector);
const NewBot = opened(async () => (await import("../bots/NewBot.tsx")).NewBot);
const NewRoom = opened(async () => (await import("../bots/NewRoom.tsx")).NewRoom);
const Settings = opened(async () => (await import("../settings/Settings.tsx")).Settings);
const Palette = opened(async () => (await import("../palette/Palette.tsx")).Palette);
const Apps = opened(async () => (await import("../apps/Apps.tsx")).Apps);

interface PanelsProps {
  panel?: Panel;
  onPanel: OnPanel;
  onChat: OnChat;
  /** Goes on in the open chat. */
  onTalk(): void;
  onClose(): void;
}

/** What lies over the page, one at a time. */
export function Panels({ panel, onPanel, onChat, onTalk, onClose }: PanelsProps) {
  // A new Bot and a new room end alike. Opening the chat does not take the panel away, so it is
  // closed here as well.
  const made = (id: string) => {
    onClose();
    onChat(id);
  };
  return (
    <>
      {panel?.kind === "profile" && (
        <Inspector id={panel.id} page={panel.page} onTalk={onTalk} onClose={onClose} />
      )}
      {panel?.kind === "new" && <NewBot onMade={made} onClose={onClose} />}
      {panel?.kind === "room" && <NewRoom first={panel.with} onMade={made} onClose={onClose} />}
      {panel?.kind === "settings" && <Settings focus={panel.focus} onPanel={onPanel} onClose={onClose} />}
      {panel?.kind === "palette" && <Palette onPanel={onPanel} onChat={onChat} onClose={onClose} />}
      {panel?.kind === "apps" && <Apps start={panel.start} onClose={onClose} />}
    </>
  );
}
