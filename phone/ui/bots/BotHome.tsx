/*
 * Draws the first page of a Bot's profile: its face and name, then rows for files, computer,
 * routines, job and notifications. Some values come from the store, while the cloud computer,
 * files and routines are read through hooks that use the store's host. Rows either ask the parent
 * for another page or act on the store directly.
 */
import { useArtifacts } from "../../../src/renderer/app/artifacts.ts";
import { useCloudComputer } from "../../../src/renderer/app/cloud-computer.ts";
import type { Bot } from "../../../src/renderer/app/model/bots.ts";
import { keyOf } from "../../../src/renderer/app/model/session-keys.ts";
import { useRoutines } from "../../../src/renderer/app/routines.ts";
import { Avatar } from "../../../src/renderer/ui/kit/Avatar.tsx";
import { Button } from "../../../src/renderer/ui/kit/Button.tsx";
import { usePhone } from "../../../src/renderer/ui/kit/page.ts";
import { Group, Row, Switch } from "../../../src/renderer/ui/kit/Settings.tsx";
import { useStore } from "../../store/store.ts";
import { LinkRow } from "../kit/LinkRow.tsx";
import { cloudWords } from "../settings/cloud-texts.ts";
import styles from "./Profile.module.css";

interface BotHomeProps {
  bot: Bot;
  /** Opens another page. */
  onPage(page: "files" | "routines"): void;
  /** Absent where the person may not change the Bot. */
  onEdit?(): void;
}

/** What a Bot is, at a glance. */
export function BotHome({ bot, onPage, onEdit }: BotHomeProps) {
  const { id } = bot;
  // A Bot is busy while the live record has an entry under its session key, whatever that entry
  // holds. The about text stays undefined until its profile is in the store.
  const [now, store] = useStore((state) => ({
    primary: state.defaultId === id,
    busy: state.live[keyOf(id)] !== undefined,
    about: state.profiles[id]?.about,
    notify: state.prefs.notify,
    ready: state.link.phase === "ready",
  }));
  const { primary, about } = now;
  // Its screen is to be seen on a computer alone.
  const phone = usePhone();
  const { cloud } = useCloudComputer(store.host);
  // No count is shown while the files are unread, nor when there are 0, because both end up as
  // undefined.
  const { data: files } = useArtifacts(store.host, keyOf(id));
  // Unlike the files, an empty list of routines does show "0 已开启", and only an unread one shows
  // nothing. Of three routines with two enabled, the row reads "2 已开启".
  const { routines } = useRoutines(store.host, id);
  // Used only while about is undefined. An empty about has been read but not written, and gets the
  // hint to write one.
  const unread = now.ready ? "正在读取…" : "连上后才能看";
  // Without onEdit the edit button is gone and the job row has no click handler, so the job can
  // still be read.
  return (
    <>
      <div className={styles.top}>
        <span className={styles.face}>
          <Avatar look={bot.look} size={120} busy={now.busy} />
          {primary && (
            <i role="img" aria-label="主 Bot">
              ★
            </i>
          )}
        </span>
        <h1 className={styles.name}>{bot.name}</h1>
        {onEdit && <Button onClick={onEdit}>编辑</Button>}
      </div>
      <div className={styles.groups}>
        <Group>
          <LinkRow
            icon="folder"
            title="资料库"
            value={files?.length || undefined}
            onClick={() => onPage("files")}
          />
          <LinkRow
            icon="screen"
            title="电脑"
            value={cloudWords[cloud.state]}
            onClick={phone ? undefined : () => store.watch(id)}
          />
        </Group>
        <Group title="配置 Bot">
          <LinkRow
            icon="clock"
            title="定时任务"
            value={routines && `${routines.filter(({ enabled }) => enabled).length} 已开启`}
            onClick={() => onPage("routines")}
          />
          <LinkRow
            icon="note"
            title="它负责什么"
            note={about === undefined ? unread : about || "还没写，写一句它就更知道该做什么"}
            onClick={onEdit}
          />
        </Group>
        <Group>
          <Row title="通知" note="所有 Bot 一起开关">
            <Switch label="通知" checked={now.notify} onChange={(notify) => store.setPrefs({ notify })} />
          </Row>
        </Group>
      </div>
    </>
  );
}
