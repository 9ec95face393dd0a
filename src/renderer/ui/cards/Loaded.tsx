import type { ComponentType } from "react";
import { WordButton } from "../kit/Button.tsx";
import { Caught } from "../kit/Caught.tsx";
import { type Code, useCode } from "../kit/code.ts";
import { SkeletonBar } from "../kit/Skeleton.tsx";
import styles from "./Loaded.module.css";

/** A view whose code comes when it is first shown. */
export interface Kind<P> extends Code<P> {
  /** About how tall it is, in pixels. */
  height: number;
}

export const kind = <P,>(height: number, load: () => Promise<ComponentType<P>>): Kind<P> => ({
  height,
  load,
});

export interface LoadedProps<P> {
  kind: Kind<P>;
  props: P;
}

/** Draws the view, or what holds its place until its code is here; a fault in it stays in it. */
export function Loaded<P extends object>({ kind, props }: LoadedProps<P>) {
  const { View, failed, again } = useCode(kind);
  if (View) {
    return (
      <Caught shown={(again) => <Failed onAgain={again} />}>
        <View {...props} />
      </Caught>
    );
  }
  return failed ? (
    <Failed onAgain={again} />
  ) : (
    <div className={styles.coming} style={{ height: kind.height }} aria-hidden="true">
      <SkeletonBar width="42%" />
      <SkeletonBar width="64%" height={8} />
    </div>
  );
}

const Failed = ({ onAgain }: { onAgain(): void }) => (
  <div className={styles.failed}>
    这张卡片没显示出来
    <WordButton onClick={onAgain}>再试一次</WordButton>
  </div>
);
