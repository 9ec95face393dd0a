/**
 * Whether a bubble with this text is surely as wide as one gets. Then it is said so, and the browser need not find out
 * by laying the whole text out twice. Addresses count for nothing: links don't show them.
 */
export const isWide = (text: string): boolean => /[\u3000-\uffef]{46}|[^\n()[\]/|]{110}/.test(text);
