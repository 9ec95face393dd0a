import { useEffect, useState } from "react";
import type { Bot } from "../../../src/renderer/app/model/bots.ts";
import type { Look } from "../../../src/renderer/app/model/looks.ts";
import { keyOf } from "../../../src/renderer/app/model/session-keys.ts";
import { LookEditor } from "../../../src/renderer/ui/bots/LookEditor.tsx";
import { Avatar } from "../../../src/renderer/ui/kit/Avatar.tsx";
import { Button, IconButton } from "../../../src/renderer/ui/kit/Button.tsx";
import { Confirm } from "../../../src/renderer/ui/kit/Confirm.tsx";
import { Field, TextArea } from "../../../src/renderer/ui/kit/Field.tsx";
import { Icon } from "../../../src/renderer/ui/kit/Icon.tsx";
import type { Point } from "../../../src/renderer/ui/kit/Menu.tsx";
import { Group, Row, Switch } from "../../../src/renderer/ui/kit/Settings.tsx";
import { leave } from "../../../src/renderer/ui/kit/unsaved.tsx";
import { messageOf } from "../../../src/shared/scrub.ts";
import { useStore } from "../../store/store.ts";
import { DeleteEntry } from "../kit/entry.tsx";
import { LinkRow } from "../kit/LinkRow.tsx";
import { MessageMenu } from "../kit/MessageMenu.tsx";
import { PhoneSheet } from "../kit/PhoneSheet.tsx";
import { cloudWords } from "../settings/cloud-texts.ts";
import { Files } from "./Files.tsx";
import styles from "./Profile.module.css";

type ProfilePage = "home" | "edit" | "avatar" | "files" | "routines";

const titles: Readonly<Record<ProfilePage, string | undefined>> = {
  home: undefined,
  edit: "编辑 Bot",
  avatar: "头像",
  files: "资料库",
  routines: "定时任务",
};

const makeTemplate =
  "把你自己做成一个可以分享的模板给我看看，先不要发布。顺便说一下模板里会带哪些东西、不带哪些。";
const cloudEvery = 15_000;

export interface BotProfileProps {
  bot: Bot;
  first: ProfilePage;
  /** Goes on in its chat. */
  onTalk(): void;
  onClose(): void;
}

/** A Bot's name, look, job, files and routines. */
export function BotProfile({ bot, first, onTalk, onClose }: BotProfileProps) {
  const { id } = bot;
  const [now, store] = useStore((state) => ({
    member: state.link.access === "limited",
    primary: state.defaultId === id,
    busy: state.live[keyOf(id)] !== undefined,
    about: state.profiles[id]?.about,
    routines: state.routines[id],
    files: state.artifacts[id],
    cloud: state.cloud.state,
    notify: state.prefs.notify,
  }));
  const { member, primary, about, routines, files } = now;
  const [page, setPage] = useState(first);
  const [name, setName] = useState(bot.name);
  /** Nothing until the person has written something. */
  const [job, setJob] = useState<string>();
  const [look, setLook] = useState<Look>();
  const [saving, setSaving] = useState(false);
  const [problem, setProblem] = useState("");
  const [menu, setMenu] = useState<Point>();
  const [asking, ask] = useState<"share" | "remove">();

  useEffect(() => {
    void store.loadProfile(id);
    void store.loadRoutines(id);
    void store.loadArtifacts(id);
    void store.loadCloud();
    const timer = setInterval(store.loadCloud, cloudEvery);
    return () => clearInterval(timer);
  }, [store, id]);

  const edit = () => {
    setName(bot.name);
    setJob(undefined);
    setLook(undefined);
    setProblem("");
    setPage("edit");
  };
  const save = async () => {
    setSaving(true);
    setProblem("");
    const next = name.trim();
    const renamed = next !== "" && next !== bot.name;
    try {
      if (renamed || look) await store.update(id, { ...(renamed && { name: next }), ...(look && { look }) });
      // What has not been read must not be overwritten.
      if (job !== undefined && job !== about) await store.saveAbout(id, job);
      setLook(undefined);
      setPage("home");
    } catch (error) {
      setProblem(messageOf(error));
    }
    setSaving(false);
  };

  const written = () =>
    (page === "edit" || page === "avatar") &&
    (name !== bot.name || (job !== undefined && job !== about) || look !== undefined);
  const back = {
    home: undefined,
    edit: () => leave(() => setPage("home")),
    avatar: () => setPage("edit"),
    files: () => setPage("home"),
    routines: () => setPage("home"),
  }[page];
  const done = (label: string, onClick: () => void) => (
    <Button size={36} tone="main" disabled={saving} onClick={onClick}>
      {label}
    </Button>
  );
  const end = {
    home: (
      <>
        {!member && (
          <IconButton name="share" label="分享为模板" size={44} iconSize={18} onClick={() => ask("share")} />
        )}
        <IconButton
          name="more"
          label="更多"
          size={44}
          iconSize={20}
          onClick={({ currentTarget }) => {
            const { right, bottom } = currentTarget.getBoundingClientRect();
            setMenu({ x: right - 110, y: bottom });
          }}
        />
      </>
    ),
    edit: done(saving ? "保存中…" : "完成", () => void save()),
    avatar: done("完成", () => setPage("edit")),
    files: undefined,
    routines: undefined,
  }[page];
  const wrong = problem && (
    <p className={styles.problem} role="alert">
      {problem}
    </p>
  );

  return (
    <PhoneSheet
      label={`${bot.name} 的资料`}
      title={titles[page]}
      page={page}
      onBack={back}
      onClose={onClose}
      written={written}
      end={end}
    >
      {page === "home" && (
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
            {!member && <Button onClick={edit}>编辑</Button>}
          </div>
          <div className={styles.groups}>
            {wrong}
            <Group>
              <LinkRow
                icon="folder"
                title="资料库"
                value={files?.length || undefined}
                onClick={() => setPage("files")}
              />
              <LinkRow
                icon="screen"
                title="电脑"
                value={cloudWords[now.cloud]}
                onClick={() => store.watch(id)}
              />
            </Group>
            <Group title="配置 Bot">
              <LinkRow
                icon="clock"
                title="定时任务"
                value={routines && `${routines.filter(({ enabled }) => enabled).length} 已开启`}
                onClick={() => setPage("routines")}
              />
              <LinkRow
                icon="note"
                title="它负责什么"
                note={about || "还没写，写一句它就更知道该做什么"}
                onClick={member ? undefined : edit}
              />
            </Group>
            <Group>
              <Row title="通知">
                <Switch label="通知" checked={now.notify} onChange={(notify) => store.setPrefs({ notify })} />
              </Row>
            </Group>
          </div>
        </>
      )}
      {page === "edit" && (
        <div className={styles.groups}>
          <div className={styles.top}>
            <button
              type="button"
              className={styles.face}
              aria-label="换头像"
              onClick={() => setPage("avatar")}
            >
              <Avatar look={look ?? bot.look} size={120} />
              <i>
                <Icon name="pencil" size={15} />
              </i>
            </button>
          </div>
          <label className={styles.label}>
            名称
            <Field maxLength={40} value={name} onChange={({ target }) => setName(target.value)} />
          </label>
          <Group title="外观">
            <LinkRow icon="smile" title="头像" onClick={() => setPage("avatar")} />
          </Group>
          <div className={styles.label}>
            它负责什么
            <TextArea
              aria-label="它负责什么"
              rows={4}
              disabled={about === undefined}
              placeholder="比如：帮我管日程，每天早上告诉我今天要做什么"
              value={job ?? about ?? ""}
              onChange={({ target }) => setJob(target.value)}
            />
          </div>
          {wrong}
        </div>
      )}
      {page === "avatar" && (
        <>
          <div className={styles.top}>
            <Avatar look={look ?? bot.look} size={120} />
            <LookEditor
              id={id}
              look={look ?? bot.look}
              primary={primary}
              onLook={setLook}
              onProblem={setProblem}
            />
          </div>
          {wrong}
        </>
      )}
      {page === "files" && <Files bot={id} files={files} />}
      {page === "routines" && (
        <div className={styles.groups}>
          {routines?.length ? (
            <Group>
              {routines.map((routine) => (
                <Row key={routine.id} title={routine.name} note={routine.when}>
                  <Switch
                    label={`${routine.enabled ? "停用" : "启用"}「${routine.name}」`}
                    checked={routine.enabled}
                    onChange={(on) => {
                      setProblem("");
                      store
                        .toggleRoutine(id, routine.id, on)
                        .catch((error) => setProblem(`没改成：${messageOf(error)}`));
                    }}
                  />
                </Row>
              ))}
            </Group>
          ) : (
            <p className={styles.note}>{routines ? "还没有定时任务。" : "正在读取…"}</p>
          )}
          {wrong}
          <Button
            size={36}
            onClick={() => {
              const before = store.snapshot().drafts[id]?.trim();
              store.draft(id, [before, "每个工作日早上 9 点，"].filter(Boolean).join("\n\n"));
              onTalk();
            }}
          >
            新建一个定时任务
          </Button>
        </div>
      )}

      {menu && (
        <MessageMenu
          at={menu}
          onClose={() => setMenu(undefined)}
          groups={[
            [{ icon: "copy", label: "复制 ID", run: () => void store.host.copy(keyOf(id)) }],
            member || primary
              ? []
              : [{ icon: "trash", label: "删除 Bot", danger: true, run: () => ask("remove") }],
          ]}
        />
      )}
      {asking === "share" && (
        <Confirm
          title="分享为模板？"
          action="继续"
          onCancel={() => ask(undefined)}
          onConfirm={() => {
            void store.send(id, makeTemplate);
            onTalk();
          }}
        >
          它会根据自己的规则、记忆、技能和定时任务做一份模板，在聊天里给你看，先不发布。
        </Confirm>
      )}
      {asking === "remove" && <DeleteEntry bot={bot} onClose={() => ask(undefined)} onProblem={setProblem} />}
    </PhoneSheet>
  );
}
