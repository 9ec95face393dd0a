import { namesVendor, unvendor } from "../../shared/scrub.ts";

export const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error));

/** A text under the names that people know. */
export const unbrand = (text: string): string => unvendor(text.replace(/\bVezuZido\b/g, "Halvex Bot"));

/** The same error, worded for people. */
export function unbranded(error: unknown): unknown {
  if (error instanceof Error && (/\bvezuzido\b/i.test(error.message) || namesVendor(error.message)))
    error.message = unbrand(error.message);
  return error;
}

const noNetwork =
  /ENOTFOUND|EAI_AGAIN|ECONN|ETIMEDOUT|EHOSTUNREACH|ENETUNREACH|EPIPE|socket hang up|other side closed|network/i;

/** Why somebody could not be asked, without the codes that mean nothing to people. */
export const unreached = (error: unknown): string =>
  noNetwork.test(messageOf(error)) ? "没有回应，检查一下网络" : messageOf(error);

/** Why a join failed. */
export function plain(error: unknown): string {
  const message = messageOf(error);
  const [, status] = /^Unexpected server response: (\d+)$/.exec(message) ?? [];
  if (status) return `云端返回 ${status}`;
  return noNetwork.test(message) ? "连不上云端，检查一下网络" : unbrand(message);
}
