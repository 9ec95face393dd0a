import type { ReactNode } from "react";
import { appLogos, monoLogos } from "./logos.ts";

interface AppLogoProps {
  id: string;
  size: number;
  /** Stands there for an app without a logo. */
  children?: ReactNode;
}

/** An app's logo on the page's own ground. */
export const AppLogo = ({ id, size, children }: AppLogoProps) =>
  Object.hasOwn(appLogos, id) ? (
    <img
      src={appLogos[id]}
      alt=""
      width={size}
      height={size}
      draggable={false}
      data-mono={monoLogos.has(id) || undefined}
    />
  ) : (
    children
  );
