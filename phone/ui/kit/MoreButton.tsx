import { IconButton } from "../../../src/renderer/ui/kit/Button.tsx";
import type { Point } from "../../../src/renderer/ui/kit/Menu.tsx";

interface MoreButtonProps {
  /** So far left of the button's right edge the menu begins. */
  reach: number;
  onOpen(at: Point): void;
}

/** Opens the menu of what is shown below it. */
export const MoreButton = ({ reach, onOpen }: MoreButtonProps) => (
  <IconButton
    name="more"
    label="更多"
    size={44}
    iconSize={20}
    onClick={({ currentTarget }) => {
      const { right, bottom } = currentTarget.getBoundingClientRect();
      onOpen({ x: right - reach, y: bottom });
    }}
  />
);
