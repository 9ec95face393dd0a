import { quotation } from "../../../shared/visible.ts";
import { Confirm } from "./Confirm.tsx";

interface TakeOutProps {
  /** The Bot's. */
  name: string;
  onCancel(): void;
  onConfirm(): void;
}

/** Asks before a Bot is taken out of a group, and its part of what was said there with it. */
export const TakeOut = ({ name, onCancel, onConfirm }: TakeOutProps) => (
  <Confirm
    title={`把${quotation(name)}移出群聊？`}
    action="移出"
    danger
    onCancel={onCancel}
    onConfirm={onConfirm}
  >
    它在群里说过的话、你只对它说的话和发的文件都会从群里消失，再拉进来也找不回。
  </Confirm>
);
