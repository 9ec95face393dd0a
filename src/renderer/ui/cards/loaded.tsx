import type { ReactNode } from "react";
import { WordButton } from "../kit/Button.tsx";
import { Caught } from "../kit/Caught.tsx";
import { type Code, useCode } from "../kit/code.ts";
import { SkeletonBar } from "../kit/Skeleton.tsx";
import styles from "./loaded.module.css";

/**
 * A card whose code comes when the first of its kind is shown. Until then something about as tall, in pixels, holds
 * its place; a fault in the card stays in it.
 */
export function loaded<P extends object>(height: number, load: Code<P>["load"]): (props: P) => ReactNode {
  const code: Code<P> = { load };
  return (props) => {
    const { View, failed, again } = useCode(code);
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
      <div className={styles.coming} style={{ height }} data-coming aria-hidden="true">
        <SkeletonBar width="42%" />
        <SkeletonBar width="64%" height={8} />
      </div>
    );
  };
}

const Failed = ({ onAgain }: { onAgain(): void }) => (
  <div className={styles.failed}>
    这张卡片没显示出来
    <WordButton onClick={onAgain}>再试一次</WordButton>
  </div>
);
