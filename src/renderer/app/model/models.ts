/** A model's name without its provider's. */
export const modelLabel = (id: string): string => id.slice(id.indexOf("/") + 1);
