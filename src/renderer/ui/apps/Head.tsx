import type { ReactNode } from "react";
import { AppTile } from "../kit/AppTile.tsx";
import { IconButton } from "../kit/Button.tsx";
import styles from "./Detail.module.css";

interface HeadProps {
  id: string;
  name: string;
  onBack(): void;
  /** Stands there in place of an app's mark. */
  mark?: ReactNode;
  /** The main action. */
  children?: ReactNode;
}

/** The way back, in reach however far the page is scrolled. */
export const Back = ({ onBack }: Pick<HeadProps, "onBack">) => (
  <div className={styles.bar}>
    <IconButton name="back" label="返回" onClick={onBack} />
  </div>
);

/** Whose page this is, and the way back. */
export const Head = ({ id, name, mark, onBack, children }: HeadProps) => (
  <>
    <Back onBack={onBack} />
    <div className={styles.head}>
      {mark ?? <AppTile id={id} name={name} size={57} />}
      <h2>{name}</h2>
      {children}
    </div>
  </>
);
