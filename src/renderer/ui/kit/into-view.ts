/** The `ref` of what is to be seen as soon as it stands there. */
export const intoView = (element: HTMLElement | null) => element?.scrollIntoView({ block: "nearest" });
