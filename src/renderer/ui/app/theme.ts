import { useLayoutEffect } from "react";
import { useStore } from "../../app/store/store.ts";

/** Lets the page follow the person's choice between light and dark. */
export function useTheme(): void {
  const [theme] = useStore(({ prefs }) => prefs.theme);
  useLayoutEffect(() => {
    document.documentElement.dataset.theme = theme;
  }, [theme]);
}
