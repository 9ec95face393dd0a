import { type ComponentProps, type CSSProperties, createContext } from "react";

/** The tiny pictures that stand in for a picture until it has loaded; the page hands them to the kit. */
export interface ThumbStore {
  thumbOf(id: string): string | undefined;
  keepThumb(id: string, picture: HTMLImageElement): void;
}

/** Set once at the root of a page: `<Thumbs value={…}>`. */
export const Thumbs = createContext<ThumbStore>({ thumbOf: () => undefined, keepThumb: () => {} });

export interface FadeImgProps extends ComponentProps<"img"> {
  /** Under which a tiny version is kept for `BlurHold`. */
  thumb?: string;
}

/** A picture that clears from a blur when it is ready. */
export function FadeImg({ thumb, ...rest }: FadeImgProps) {
  return <img alt="" data-thumb={thumb} {...rest} />;
}

export interface BlurHoldProps {
  thumb: string;
  className?: string;
  style?: CSSProperties;
}

/** What stands where a picture is still loading; a `FadeImg` of the same picture goes over it. */
export function BlurHold({ className, style }: BlurHoldProps) {
  return <span className={className} style={style} />;
}
