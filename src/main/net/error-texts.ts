import { namesVendor, unvendor } from "../../shared/scrub.ts";
import { isPrivate } from "../../shared/setup.ts";
import { unheard } from "../../shared/unheard.ts";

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

/** What stands in the way, where the network is there. */
const obstacles: [RegExp, string][] = [
  [/certificate has expired|CERT_HAS_EXPIRED/, "对方的证书过期了。看看这台电脑的日期对不对"],
  [/does not match certificate|ERR_TLS_CERT_ALTNAME/, "对方的证书是给别的地址用的，没有连接"],
  [
    /self.signed certificate|unable to (?:get|verify).*certificate/i,
    "这台电脑不信任对方的证书。要连接它，先在「钥匙串访问」里信任这个证书，再重新打开 Halvex Bot",
  ],
  [/the proxy answered 407/, "网络代理要用户名和密码，Halvex Bot 没法替你填。换一个不用登录的代理再试"],
  [/the proxy answered \d+/, "网络代理没有放行这个连接"],
];
const obstacle = (message: string) => obstacles.find(([sign]) => sign.test(message))?.[1];

const nobodyThere =
  /ENOTFOUND|EAI_AGAIN|ECONNREFUSED|EHOSTUNREACH|ENETUNREACH|connect ETIMEDOUT|^ETIMEDOUT$/i;

/** Whether a request can't have been heard: there was no connection to send it by. */
export const neverArrived = (error: unknown): boolean =>
  nobodyThere.test(messageOf(error)) || obstacle(messageOf(error)) !== undefined;

/** Why there is no answer, without the codes that mean nothing to people. */
export function unreached(error: unknown): string {
  if (neverArrived(error)) return obstacle(messageOf(error)) ?? "没有回应，检查一下网络";
  return noNetwork.test(messageOf(error)) ? `${unheard}，检查一下网络` : messageOf(error);
}

/** Why a join failed. */
export function plain(error: unknown, platform: string = process.platform): string {
  const message = messageOf(error);
  const [, address = ""] = /EHOSTUNREACH ([\d.]+)/.exec(message) ?? [];
  // So a Mac answers, too, when the person has refused the application their own network.
  if (platform === "darwin" && isPrivate(address))
    return `找不到 ${address}。看看它开着没有，再看「系统设置 › 隐私与安全性 › 本地网络」里允许了 Halvex Bot 没有`;
  const [, status] = /^Unexpected server response: (\d+)$/.exec(message) ?? [];
  if (status) return `云端返回 ${status}`;
  return obstacle(message) ?? (noNetwork.test(message) ? "连不上云端，检查一下网络" : unbrand(message));
}
