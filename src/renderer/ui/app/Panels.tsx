/*
 * Chooses one panel by the kind of the `open` value and draws it over the main window. The panels
 * come through `opened` with a dynamic import in a callback, so their modules are not static
 * imports here. Nothing is kept in this component: a panel closes or gives way to another by
 * calling back to the owner of `open`.
 */
import type { OnPanel, Panel } from "../../app/panel.ts";
import { opened } from "../kit/opened.tsx";

const Apps = opened(async () => (await import("../apps/Apps.tsx")).Apps);
const MemoryImport = opened(async () => (await import("../guide/MemoryImport.tsx")).MemoryImport);
const NewBot = opened(async () => (await import("../bots/NewBot.tsx")).NewBot);
const NewRoom = opened(async () => (await import("../bots/NewRoom.tsx")).NewRoom);
const Palette = opened(async () => (await import("../palette/Palette.tsx")).Palette, "over", true);
const PhoneLink = opened(async () => (await import("../settings/PhoneLink.tsx")).PhoneLink);
const Settings = opened(async () => (await import("../settings/Settings.tsx")).Settings);
const Shortcuts = opened(async () => (await import("../palette/Shortcuts.tsx")).Shortcuts);

interface PanelsProps {
  open: Panel;
  onPanel: OnPanel;
  /** Shows the chat, this Bot's if one is named. */
  onChat(id?: string): void;
}

/** The panel that lies over the main window. */
export function Panels({ open, onPanel, onChat }: PanelsProps) {
  // Calling `onPanel` without a panel is how a panel is closed.
  const onClose = () => onPanel();
  switch (open.kind) {
    case "new":
      return <NewBot onClose={onClose} />;
    case "room":
      return <NewRoom first={open.with} onClose={onClose} />;
    case "settings":
      return (
        <Settings
          focus={open.focus}
          onClose={onClose}
          onGuide={() => onPanel({ kind: "guide" })}
          onMemory={() => onPanel({ kind: "memory" })}
        />
      );
    case "palette":
      return <Palette onPanel={onPanel} onOpen={onChat} onClose={onClose} />;
    case "keys":
      return <Shortcuts onClose={onClose} />;
    case "apps":
      // The key ties the instance to its starting point: another `start` while the apps are open
      // mounts them afresh, the same one leaves them as they are.
      return <Apps key={open.start} start={open.start} onClose={onClose} />;
    case "phone":
      return <PhoneLink onClose={onClose} />;
    case "memory":
      return (
        <MemoryImport
          onClose={onClose}
          onSent={(bot) => {
            // The panel is closed first, then the chat is shown.
            onClose();
            onChat(bot);
          }}
        />
      );
    // Kinds without a case draw nothing here, such as "profile", which `Layout` shows beside the
    // chat.
    default:
      return null;
  }
}
