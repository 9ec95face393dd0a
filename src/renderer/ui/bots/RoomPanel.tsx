import { useState } from "react";
import type { Bot } from "../../app/model/bots.ts";
import { useStore } from "../../app/store/store.ts";
import { Avatar } from "../kit/Avatar.tsx";
import { useActing } from "../kit/acting.ts";
import { Button } from "../kit/Button.tsx";
import { useChosen } from "../kit/chosen.ts";
import { Icon } from "../kit/Icon.tsx";
import { useMember } from "../kit/page.ts";
import { Stack } from "../kit/Stack.tsx";
import { TakeOut } from "../kit/TakeOut.tsx";
import styles from "./Panel.module.css";
import { PanelFrame } from "./PanelFrame.tsx";
import { Notices } from "./PhonePush.tsx";
import { Section } from "./Section.tsx";

/** All about a room, and who is in it. */
export function RoomPanel({ id, onClose }: { id: string; onClose(): void }) {
  const member = useMember();
  const [{ bots, primary }, store] = useStore(({ bots, defaultId }) => ({ bots, primary: defaultId }));
  const [tab, setTab] = useState<"detail" | "members">("detail");
  const { busy, problem, act } = useActing();
  const [leaving, setLeaving] = useState<Bot>();
  const room = bots.find((bot) => bot.id === id);
  const name = useChosen(`name ${id}`, room?.name ?? "", (next) => store.renameRoom(id, next));
  if (!room) return null;

  const ids = room.members ?? [];
  const change = (next: (members: readonly string[]) => string[]) =>
    void act(`members ${next(ids)}`, () => store.setRoomMembers(id, next));
  const shown = ids.flatMap((one) => bots.find((bot) => bot.id === one) ?? []);
  const candidates = bots.filter((bot) => !bot.room && !ids.includes(bot.id));

  return (
    <PanelFrame<"detail" | "members">
      name={name.shown}
      face={
        <span className={styles.face}>
          <Stack looks={shown.map(({ look }) => look)} size={60} />
        </span>
      }
      onRename={member ? undefined : name.choose}
      tabs={[
        { id: "detail", label: "详情" },
        { id: "members", label: `成员 ${shown.length}` },
      ]}
      tab={tab}
      onTab={setTab}
      problem={name.problem || problem}
      onClose={onClose}
    >
      {tab === "detail" ? (
        <>
          <Section title="怎么说话">
            <p className={styles.note}>
              被 @ 到的 Bot 按顺序回答；没有 @
              谁时每个都会看一遍，没什么要说的就不出声。后说的能看到前面说了什么。
            </p>
          </Section>
          <Section title="通知">
            <Notices id={id} />
          </Section>
        </>
      ) : (
        <>
          <Section title="成员">
            {shown.map((bot) => (
              <div key={bot.id} className={styles.row}>
                <Avatar look={bot.look} size={26} />
                <span className={styles.words}>
                  <b>
                    {bot.name}
                    {bot.id === primary && <i className={styles.tag}>主 Bot</i>}
                  </b>
                </span>
                {!member && shown.length > 2 && (
                  <Button
                    size={28}
                    className={styles.shy}
                    aria-description={bot.name}
                    disabled={busy !== ""}
                    onClick={() => setLeaving(bot)}
                  >
                    移出
                  </Button>
                )}
              </div>
            ))}
          </Section>
          {!member && candidates.length === 0 && (
            <p className={styles.below}>再建几个 Bot，就能拉进这个群。</p>
          )}
          {!member && candidates.length > 0 && (
            <Section title="拉进群">
              {candidates.map((bot) => (
                <button
                  key={bot.id}
                  type="button"
                  className={styles.row}
                  disabled={busy !== ""}
                  onClick={() => change((now) => (now.includes(bot.id) ? [...now] : [...now, bot.id]))}
                >
                  <Avatar look={bot.look} size={26} />
                  <span className={styles.words}>{bot.name}</span>
                  <Icon name="plus" size={15} />
                </button>
              ))}
            </Section>
          )}
          {leaving && (
            <TakeOut
              name={leaving.name}
              onCancel={() => setLeaving(undefined)}
              onConfirm={() => {
                setLeaving(undefined);
                change((now) => now.filter((one) => one !== leaving.id));
              }}
            />
          )}
        </>
      )}
    </PanelFrame>
  );
}
