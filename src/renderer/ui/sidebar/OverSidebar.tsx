import { useStore } from "../../app/store/store.ts";
import { PopMenu } from "../kit/Menu.tsx";
import { opened } from "../kit/opened.tsx";
import type { Begun } from "./acts.ts";

const RemoveEntry = opened(async () => (await import("../entry/RemoveEntry.tsx")).RemoveEntry);
const ChoosePrimary = opened(async () => (await import("./ChoosePrimary.tsx")).ChoosePrimary);

interface OverSidebarProps {
  begun: Begun;
  begin(next: Partial<Begun>): void;
}

/** What stands over the sidebar: a menu, the question before an entry goes, the choice of another main Bot. */
export function OverSidebar({ begun: { menu, removing, swapping }, begin }: OverSidebarProps) {
  const [bots, store] = useStore((state) => state.bots);
  return (
    <>
      {menu && (
        <PopMenu
          label={menu.label}
          at={menu.at}
          items={menu.items}
          side={menu.above ? "top" : "bottom"}
          onClose={() => begin({ menu: undefined })}
        />
      )}
      {removing && <RemoveEntry bot={removing} onClose={() => begin({ removing: undefined })} />}
      {swapping && (
        <ChoosePrimary
          bots={bots.filter(({ id, room }) => !room && id !== store.snapshot().defaultId)}
          onClose={() => begin({ swapping: false })}
          onPick={store.setPrimary}
        />
      )}
    </>
  );
}
