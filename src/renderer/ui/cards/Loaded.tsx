import { type ComponentType, useEffect, useState } from "react";
import { Caught } from "../kit/Caught.tsx";
import { SkeletonBar } from "../kit/Skeleton.tsx";
import styles from "./Loaded.module.css";

/** A view whose code comes when it is first shown. */
export interface Kind<P> {
  /** About how tall it is, in pixels. */
  height: number;
  load(): Promise<ComponentType<P>>;
  /** Set once the code is here. */
  ready?: ComponentType<P>;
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
  const [state, setState] = useState<"coming" | "failed" | "here">(kind.ready ? "here" : "coming");
  useEffect(() => {
    if (state !== "coming") return;
    let gone = false;
    kind.load().then(
      (View) => {
        kind.ready = View;
        if (!gone) setState("here");
      },
      () => !gone && setState("failed"),
    );
    return () => {
      gone = true;
    };
  }, [kind, state]);
  const View = state === "here" ? kind.ready : undefined;
  if (View) {
    return (
      <Caught shown={(again) => <Failed onAgain={again} />}>
        <View {...props} />
      </Caught>
    );
  }
  return state === "failed" ? (
    <Failed onAgain={() => setState("coming")} />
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
    <button type="button" onClick={onAgain}>
      再试一次
    </button>
  </div>
);
