/*
 * Opens a menu of vault kinds beneath a button and reports the chosen one. It creates nothing
 * itself; what follows is up to onChoose.
 */
import { useState } from "react";
import { kindIcons, kindNames } from "../../../src/renderer/ui/entry/person-vault.ts";
import { Button } from "../../../src/renderer/ui/kit/Button.tsx";
import { type Point, PopMenu } from "../../../src/renderer/ui/kit/Menu.tsx";
import type { VaultKind } from "../../../src/shared/records.ts";

/**
 * Object.keys is typed as plain strings, so the cast relies on kindNames having only vault kinds
 * as keys. Its key order is also the order of the menu.
 */
export const kinds = Object.keys(kindNames) as VaultKind[];

/** Begins an item of one of the kinds. */
export function NewVaultItem({ onChoose }: { onChoose(kind: VaultKind): void }) {
  // Both the open flag and the position: undefined means closed.
  const [menu, setMenu] = useState<Point>();
  return (
    <>
      <Button
        size={36}
        icon="plus"
        onClick={({ currentTarget }) => {
          // The bottom right corner of the button, in viewport coordinates. Together with the
          // "end" alignment it ties the menu to the button's right edge.
          const { right, bottom } = currentTarget.getBoundingClientRect();
          setMenu({ x: right, y: bottom });
        }}
      >
        新项目
      </Button>
      {menu && (
        <PopMenu
          at={menu}
          align="end"
          label="新项目"
          onClose={() => setMenu(undefined)}
          items={kinds.map((kind) => ({
            icon: kindIcons[kind],
            label: kindNames[kind],
            run: () => onChoose(kind),
          }))}
        />
      )}
    </>
  );
}
