import { useState } from "react";
import type { Bot } from "../../../src/renderer/app/model/bots.ts";
import { useActing } from "../../../src/renderer/ui/kit/acting.ts";
import { Button } from "../../../src/renderer/ui/kit/Button.tsx";
import { Field } from "../../../src/renderer/ui/kit/Field.tsx";
import { leave } from "../../../src/renderer/ui/kit/layers.ts";
import { useMember, useReady } from "../../../src/renderer/ui/kit/page.ts";
import { Group, Row, Switch } from "../../../src/renderer/ui/kit/Settings.tsx";
import { useStore } from "../../store/store.ts";
import { DeleteEntry } from "../kit/entry.tsx";
import { Face } from "../kit/Face.tsx";
import { LinkRow } from "../kit/LinkRow.tsx";
import { PhoneSheet } from "../kit/PhoneSheet.tsx";
import { Problem } from "../kit/Problem.tsx";
import styles from "./Profile.module.css";
import { RoomMembers } from "./RoomMembers.tsx";

const titles = { home: undefined, edit: "编辑群聊", members: "成员" } as const;

/** A room's name and who is in it. */
export function RoomProfile({ bot, onClose }: { bot: Bot; onClose(): void }) {
  const { id, name } = bot;
  const count = bot.members?.length ?? 0;
  const [notify, store] = useStore(({ prefs }) => prefs.notify);
  const member = useMember();
  const ready = useReady();
  const [page, setPage] = useState<keyof typeof titles>("home");
  const [typed, setTyped] = useState(name);
  const { busy, problem, act } = useActing();
  const [removing, setRemoving] = useState(false);

  const home = () => setPage("home");
  const rename = () => void (typed.trim() && act("rename", () => store.renameRoom(id, typed), home));
  const change = (next: (now: readonly string[]) => string[]) =>
    void act(`members ${next(bot.members ?? [])}`, () => store.setRoomMembers(id, next));

  return (
    <PhoneSheet
      label={`${name} 的资料`}
      title={titles[page]}
      page={page}
      onBack={page === "home" ? undefined : () => leave(home)}
      onClose={onClose}
      unsaved={page === "edit" && typed !== name && busy === ""}
      end={
        page === "edit" && (
          <Button size={36} tone="main" disabled={busy !== "" || !typed.trim()} onClick={rename}>
            {busy ? "保存中…" : "完成"}
          </Button>
        )
      }
    >
      <div className={styles.groups}>
        {page !== "members" && (
          <div className={styles.top}>
            <Face bot={bot} size={96} />
            {page === "home" && (
              <>
                <h1 className={styles.name}>{name}</h1>
                <span className={styles.count}>{count} 个 Bot</span>
                {!member && (
                  <Button
                    onClick={() => {
                      setTyped(name);
                      setPage("edit");
                    }}
                  >
                    编辑
                  </Button>
                )}
              </>
            )}
          </div>
        )}
        {page === "edit" && (
          <label className={styles.label}>
            群名称
            <Field
              autoFocus
              maxLength={40}
              value={typed}
              onChange={({ target }) => setTyped(target.value)}
              onEnter={rename}
            />
          </label>
        )}
        {page === "home" && (
          <>
            <Group>
              <LinkRow icon="people" title="成员" value={count} onClick={() => setPage("members")} />
              <LinkRow
                icon="at"
                title="怎么说话"
                note="被 @ 到的 Bot 按顺序回；没 @ 谁就从上往下每个都问一遍，后说的能看到前面说了什么，没什么要说的不出声。"
              />
            </Group>
            <Group>
              <Row title="通知" note="所有 Bot 一起开关">
                <Switch label="通知" checked={notify} onChange={(on) => store.setPrefs({ notify: on })} />
              </Row>
            </Group>
            {!member && (
              <Group>
                <LinkRow icon="trash" title="删除群聊" danger onClick={() => setRemoving(true)} />
              </Group>
            )}
          </>
        )}
        {page === "members" && <RoomMembers room={bot} busy={busy !== ""} onChange={change} />}
        <Problem
          text={problem || (page === "members" && busy && !ready ? "连接断了，群里的成员还没改好。" : "")}
        />
      </div>
      {removing && <DeleteEntry bot={bot} onClose={() => setRemoving(false)} />}
    </PhoneSheet>
  );
}
