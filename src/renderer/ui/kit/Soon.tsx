import { Button } from "./Button.tsx";
import { Empty } from "./Empty.tsx";
import { Sheet, SheetFrame } from "./Sheet.tsx";

export interface SoonProps {
  title: string;
  onClose(): void;
}

/** Stands where a screen is still to come. */
export const Soon = ({ title, onClose }: SoonProps) => (
  <Empty title={title} note="这里还没做好">
    <Button onClick={onClose}>关闭</Button>
  </Empty>
);

export const SoonSheet = ({ title, onClose }: SoonProps) => (
  <Sheet label={title} onClose={onClose}>
    <SheetFrame width={420}>
      <Soon title={title} onClose={onClose} />
    </SheetFrame>
  </Sheet>
);
