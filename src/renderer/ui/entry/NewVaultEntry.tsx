import { useState } from "react";
import type { VaultKind } from "../../../shared/records.ts";
import { Button, type ButtonProps } from "../kit/Button.tsx";
import { Icon } from "../kit/Icon.tsx";
import { type Point, PopMenu } from "../kit/Menu.tsx";
import { kindIcons, kindNames } from "./person-vault.ts";

interface NewVaultEntryProps extends Pick<ButtonProps, "size" | "icon" | "autoFocus"> {
  kinds: readonly VaultKind[];
  onChoose(kind: VaultKind): void;
}

/** Begins an entry of one of the kinds. */
export function NewVaultEntry({ kinds, onChoose, ...look }: NewVaultEntryProps) {
  const [menu, setMenu] = useState<Point>();
  return (
    <>
      <Button
        {...look}
        aria-haspopup="menu"
        aria-expanded={menu !== undefined}
        onClick={({ currentTarget }) => {
          const { right, bottom } = currentTarget.getBoundingClientRect();
          setMenu(menu ? undefined : { x: right, y: bottom });
        }}
      >
        新项目
        {look.icon === undefined && <Icon name="down" size={12} />}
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
