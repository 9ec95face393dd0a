export { base64 as toBase64, fromBase64 } from "../../app/model/attachments.ts";

export const utf8 = (text: string): Uint8Array<ArrayBuffer> => new TextEncoder().encode(text);
