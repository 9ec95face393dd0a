/*
 * A button that opens a menu of entry kinds and reports the chosen one through onChoose.
 */
import { useState } from "react";
import type { VaultKind } from "../../../shared/records.ts";
import { kindIcons, kindNames } from "../entry/person-vault.ts";
import { Button } from "../kit/Button.tsx";
import { type Point, PopMenu } from "../kit/Menu.tsx";

interface NewVaultEntryProps {
  kinds: readonly VaultKind[];
  autoFocus: boolean;
  onChoose(kind: VaultKind): void;
}

/** Begins an entry of one of the kinds. */
export function NewVaultEntry({ kinds, autoFocus, onChoose }: NewVaultEntryProps) {
  // Holds both whether the menu is open and where: undefined is closed, a point is open at that
  // spot.
  const [menu, setMenu] = useState<Point>();
  return (
    <>
      <Button
        icon="down"
        autoFocus={autoFocus}
        aria-haspopup="menu"
        aria-expanded={menu !== undefined}
        onClick={({ currentTarget }) => {
          // Measured at the click, so the menu hangs from the button's bottom right corner as it
          // stands on screen then. A button spanning 100 to 180 across with its bottom at 40 gives
          // x 180, y 40, and align "end" goes with that right edge.
          const { right, bottom } = currentTarget.getBoundingClientRect();
          setMenu(menu ? undefined : { x: right, y: bottom });
        }}
      >
        新项目
      </Button>
      {menu && (
        <PopMenu
          at={menu}
          align="end"
          label="新项目"
          items={kinds.map((kind) => ({
            icon: kindIcons[kind],
            label: kindNames[kind],
            run: () => onChoose(kind),
          }))}
          onClose={() => setMenu(undefined)}
        />
      )}
    </>
  );
}
