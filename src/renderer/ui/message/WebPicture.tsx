import { type ReactNode, useState } from "react";
import { FadeImg } from "../kit/Picture.tsx";
import { isPersonal } from "./markdown/personal.ts";

interface WebPictureProps {
  src?: string;
  className?: string;
  /** The page that names it was fetched for the person, and so is the picture. */
  fetched?: boolean;
  /** Stands there while there is no picture to be had, or none that may be fetched unasked. */
  children?: ReactNode;
}

/** A picture that others have put on the web. */
export function WebPicture({ src, className, fetched, children }: WebPictureProps) {
  const [lost, setLost] = useState<string>();
  if (!src || src === lost || (!fetched && isPersonal(src, true))) return children;
  return (
    <FadeImg
      className={className}
      src={src}
      loading="lazy"
      referrerPolicy="no-referrer"
      onError={() => setLost(src)}
    />
  );
}
