/*
 * Shows the version of the application, its updates, the version of what the Bots run on, and
 * links to the legal pages. `About` puts the version text together from what the host says and
 * passes it to `CopyVersion`. `Updates` follows a state of its own: a press only calls the host,
 * and what the rows show changes when a new state arrives. It renders nothing where updates aren't
 * supported.
 */
import { useEffect, useState } from "react";
import { productSite } from "../../../shared/defaults.ts";
import { isJoined } from "../../../shared/link.ts";
import type { UpdateChange } from "../../../shared/records.ts";
import { useCloudComputer } from "../../app/cloud-computer.ts";
import { brandLook } from "../../app/model/looks.ts";
import { useOps, useStore } from "../../app/store/store.ts";
import { useRemote } from "../../app/surroundings/remote.ts";
import { useUpdate } from "../../app/surroundings/update.ts";
import { Avatar } from "../kit/Avatar.tsx";
import { useActing } from "../kit/acting.ts";
import { Button } from "../kit/Button.tsx";
import { Hint } from "../kit/Hint.tsx";
import { Choice, Group, Row, Switch } from "../kit/Settings.tsx";
import styles from "./Pages.module.css";
import { Problem } from "./Problem.tsx";
import { updateLine } from "./update-words.ts";

/**
 * Pairs of slug and title. The slug is the last part of the page's address under `productSite` and
 * also the React key, so it has to match the site and be unique.
 */
const legal = [
  ["terms", "服务条款"],
  ["privacy", "隐私政策"],
  ["subscription", "订阅条款"],
  ["acceptable-use", "使用规范"],
  ["tokushoho", "特定商取引法に基づく表記"],
];

/**
 * The chosen value goes to the host as `channel` through a cast, so the compiler won't notice a
 * value here that the type doesn't have.
 */
const channels = [
  { value: "stable", label: "稳定" },
  { value: "beta", label: "早期" },
];

/**
 * Worked out once, when the module loads. Electron's usual user agent holds "Electron/" with its
 * version; anything without that is called Chromium.
 */
const toolkit = navigator.userAgent.includes("Electron/") ? "Electron" : "Chromium";

/** What this application is, and how it stays up to date. */
export function About() {
  const [{ joined, place }, { host }] = useStore(({ link }) => ({
    joined: isJoined(link),
    place: link.place,
  }));
  // Decides the title and the value of the second row: the engine's version on this machine, the
  // image for a cloud computer, and a dash where that is empty. The row needs a joined link.
  const local = place === "local";
  const { cloud } = useCloudComputer(host, place);
  const { data: info } = useRemote("host-info", () => host.info(), { persist: false });
  // Version "1.4.0" with build "27" gives "1.4.0 (27)", without a build just "1.4.0". It is
  // undefined until the host has answered, and the copy button is left out until then.
  const version = info && `${info.version}${info.build ? ` (${info.build})` : ""}`;
  // Only "darwin" gets another name; a platform such as "win32" is shown as it comes.
  const platform = info?.platform === "darwin" ? "macOS" : info?.platform;
  return (
    <>
      <div className={styles.brand}>
        <Avatar look={brandLook} size={64} />
        <b>Halvex Bot</b>
        {info && (
          <span className={styles.version}>
            版本 {version}
            {!info.packaged && "（开发版）"}
          </span>
        )}
      </div>
      <Updates />
      <Group title="版本">
        <Row
          title="这个 App"
          note={platform && `${platform}${info?.shellVersion ? ` · ${toolkit} ${info.shellVersion}` : ""}`}
        >
          {version && <CopyVersion version={version} />}
        </Row>
        {joined && (
          <Row
            title={local ? "这台 Mac 上的 Bot" : "云电脑"}
            note={cloud.vezuzido && `Bot 引擎 ${cloud.vezuzido}`}
          >
            {(local ? cloud.vezuzido : cloud.image) || "—"}
          </Row>
        )}
      </Group>
      <Group title="条款">
        {legal.map(([slug, title]) => (
          <Row key={slug} title={title}>
            <a
              className={styles.link}
              aria-description={title}
              href={`${productSite}/legal/${slug}`}
              target="_blank"
              rel="noreferrer"
            >
              查看
            </a>
          </Row>
        ))}
      </Group>
    </>
  );
}

function Updates() {
  const { host } = useOps();
  const state = useUpdate(host);
  const { problem, beside } = useActing();
  // A demo build has no updates, and its state says nothing.
  if (!state?.phase || state.phase === "unsupported") return null;
  const { phase, next, auto, channel, checkedAt } = state;
  // Phases in which the check button is disabled. "available" is not among them, because the same
  // button then offers the download; in "ready" the install button takes its place.
  const busy = ["checking", "downloading", "verifying"].includes(phase);
  // What comes of it arrives as a new state, long before all is done: another choice doesn't wait for that.
  const run = (work: () => Promise<unknown>, failed?: string) => void beside(work, undefined, failed);
  // Sends only the part that was changed, so `{ auto: true }` says nothing of the channel. The
  // switch and the choice show the host's state, not the press, so after a failure they still show
  // what holds.
  const change = (part: UpdateChange) => run(() => host.setUpdate(part), "没改成");
  return (
    <Group title="更新" id="updates" note="稳定是安全默认。早期通道更早、更频繁地出包。切换会立即检查更新。">
      <Row title="应用更新" note={updateLine(state) || (checkedAt === undefined && "还没检查过")}>
        {phase === "ready" ? (
          <Button size={28} tone="main" onClick={() => run(host.installUpdate)}>
            重启并更新
          </Button>
        ) : (
          <Button size={28} disabled={busy} onClick={() => run(host.checkUpdate)}>
            {phase === "available" ? "下载更新" : "检查更新"}
          </Button>
        )}
      </Row>
      {next?.notes && ["ready", "available", "downloading"].includes(phase) && (
        <Row title={`${next.version} 更新了什么`} note={<span className={styles.notes}>{next.notes}</span>} />
      )}
      <Row title="自动更新" note="有新版本时在后台下载，退出 App 时装好">
        <Switch label="自动更新" checked={auto} onChange={(on) => change({ auto: on })} />
      </Row>
      <Row title="更新通道">
        <Choice
          label="更新通道"
          value={channel}
          options={channels}
          onChange={(value) => change({ channel: value as typeof channel })}
        />
      </Row>
      {problem && <Row tone="danger" title={<Problem>{problem}</Problem>} />}
    </Group>
  );
}

function CopyVersion({ version }: { version: string }) {
  const { host } = useOps();
  // Counts copies instead of being a flag. A second copy within the 1.5 seconds turns 1 into 2,
  // which runs the effect again and starts the time afresh; setting true over true would change
  // nothing, and the first timer would end the word early.
  const [copied, setCopied] = useState(0);
  useEffect(() => {
    if (copied === 0) return;
    const end = setTimeout(() => setCopied(0), 1500);
    // Runs before the next timer is set and also when the button goes away, so at most one timer
    // is pending.
    return () => clearTimeout(end);
  }, [copied]);
  // A copy that fails is dropped without a word: the count stays as it is, and no "已复制" claims a
  // success.
  return (
    <Hint label="复制版本号">
      <Button
        size={28}
        tone="bare"
        onClick={() =>
          void host.copy(`Halvex Bot ${version}`).then(
            () => setCopied((count) => count + 1),
            () => {},
          )
        }
      >
        {copied > 0 ? "已复制" : version}
      </Button>
    </Hint>
  );
}
