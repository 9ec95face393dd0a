/**
 * Encodes text as UTF-8, so "家" becomes three bytes.
 */
export const utf8 = (text: string): Uint8Array<ArrayBuffer> => new TextEncoder().encode(text);
