/*
 * Turns the state of an update into the one line shown for it, with version, size or progress
 * where the phase has them.
 */
import type { UpdateState } from "../../../shared/records.ts";

const mebi = 1024 ** 2;
const gibi = 1024 ** 3;

/**
 * From 1024 ** 3 bytes on, gigabytes with one decimal; below that whole megabytes, at least 1. So
 * 1,610,612,736 bytes read as 1.5 GB.
 */
const sizeText = (bytes: number): string =>
  bytes >= gibi ? `${(bytes / gibi).toFixed(1)} GB` : `${Math.max(1, Math.round(bytes / mebi))} MB`;

/** Where the application's own update stands. */
export function updateLine({ phase, next, progress = 0, auto, error }: UpdateState): string {
  const version = next?.version ?? "新版本";
  switch (phase) {
    case "checking":
      return "正在检查更新…";
    case "latest":
      return "你的电脑已是最新版本";
    case "available":
      return next ? `有新版本 ${next.version}（${sizeText(next.size)}）` : "有新版本";
    case "downloading":
      return `正在下载 ${version} · ${Math.round(progress * 100)}%`;
    case "verifying":
      return "正在校验下载的更新…";
    case "ready":
      // Without automatic updates an ordinary end of the application installs nothing.
      return `更新就绪：${version}，${auto === false ? "点「重启并更新」" : "重启"}后生效`;
    case "failed":
    case "unsupported":
      // An empty error text also falls back to the general sentence here, whereas other phases
      // show nothing unless there is an error.
      return error || "检查更新失败";
    default:
      return error ?? "";
  }
}
