/** The `ref` of the first field of a form: what stands above it stays in view. */
export const firstField = (field: HTMLElement | null) => field?.focus({ preventScroll: true });

/** The `ref` of what is to be seen as soon as it stands there. */
export const intoView = (element: HTMLElement | null) => element?.scrollIntoView({ block: "nearest" });
