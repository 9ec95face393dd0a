import { type ComponentProps, type CSSProperties, useLayoutEffect, useRef, useState } from "react";
import { classes } from "./classes.ts";
import styles from "./Picture.module.css";
import { useThumbs } from "./page.ts";
import { shimmer } from "./Skeleton.tsx";

export interface FadeImgProps extends ComponentProps<"img"> {
  /** Under which a tiny version is kept for `BlurHold`. */
  thumb?: string;
}

/** A picture that clears from a blur when it is ready, and at once when it was there already. */
export function FadeImg({ thumb, className, onLoad, ...rest }: FadeImgProps) {
  const { keepThumb } = useThumbs();
  const image = useRef<HTMLImageElement>(null);
  const shown = `${thumb} ${rest.src}`;
  const [ready, setReady] = useState<string>();
  /** Nothing had to be waited for. */
  const [there, setThere] = useState<string>();
  const own = rest.src?.startsWith("data:");

  useLayoutEffect(() => {
    const picture = image.current;
    if (!picture?.complete || picture.naturalWidth === 0) return;
    setThere(shown);
    if (thumb) keepThumb(thumb, picture);
  }, [shown, thumb, keepThumb]);

  return (
    <img
      alt=""
      {...rest}
      ref={image}
      className={classes(styles.fade, className)}
      data-ready={own || there === shown ? "at-once" : ready === shown || undefined}
      onLoad={(event) => {
        setReady(shown);
        if (thumb) keepThumb(thumb, event.currentTarget);
        onLoad?.(event);
      }}
    />
  );
}

interface BlurHoldProps {
  thumb: string;
  className?: string;
  style?: CSSProperties;
}

/** What stands where a picture is still loading; a `FadeImg` of the same picture goes over it. */
export function BlurHold({ thumb, className, style }: BlurHoldProps) {
  const tiny = useThumbs().thumbOf(thumb);
  return (
    <span className={classes(styles.hold, !tiny && shimmer, className)} style={style} aria-hidden="true">
      {tiny && <img src={tiny} alt="" draggable={false} />}
    </span>
  );
}
