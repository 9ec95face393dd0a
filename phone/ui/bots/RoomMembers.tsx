import { useState } from "react";
import type { Bot } from "../../../src/renderer/app/model/bots.ts";
import { Avatar } from "../../../src/renderer/ui/kit/Avatar.tsx";
import { Button } from "../../../src/renderer/ui/kit/Button.tsx";
import { Icon } from "../../../src/renderer/ui/kit/Icon.tsx";
import { useMember } from "../../../src/renderer/ui/kit/page.ts";
import { Group, Row } from "../../../src/renderer/ui/kit/Settings.tsx";
import { TakeOut } from "../../../src/renderer/ui/kit/TakeOut.tsx";
import { useStore } from "../../store/store.ts";
import { LinkRow } from "../kit/LinkRow.tsx";
import styles from "./Profile.module.css";

interface RoomMembersProps {
  room: Bot;
  busy: boolean;
  onChange(next: (now: readonly string[]) => string[]): void;
}

/** Who is in a room, and who could be. */
export function RoomMembers({ room, busy, onChange }: RoomMembersProps) {
  const [{ bots, defaultId }] = useStore(({ bots, defaultId }) => ({ bots, defaultId }));
  const member = useMember();
  const [leaver, setLeaver] = useState<Bot>();
  const members = (room.members ?? []).flatMap((one) => bots.find((other) => other.id === one) ?? []);
  const others = bots.filter((one) => !one.room && !members.includes(one));
  return (
    <>
      <Group>
        {members.map((one) => (
          <Row
            key={one.id}
            title={
              <span className={styles.person}>
                <Avatar look={one.look} size={32} />
                <span>
                  {one.name}
                  {one.id === defaultId && <small>主 Bot</small>}
                </span>
              </span>
            }
          >
            {!member && members.length > 2 && (
              <Button size={36} disabled={busy} onClick={() => setLeaver(one)}>
                移出
              </Button>
            )}
          </Row>
        ))}
      </Group>
      {!member && others.length > 0 && (
        <Group title="拉进群">
          {others.map((one) => (
            <LinkRow
              key={one.id}
              face={<Avatar look={one.look} size={32} />}
              title={one.name}
              value={<Icon name="plus" />}
              stays
              onClick={busy ? undefined : () => onChange((now) => [...now, one.id])}
            />
          ))}
        </Group>
      )}
      {leaver && (
        <TakeOut
          name={leaver.name}
          onCancel={() => setLeaver(undefined)}
          onConfirm={() => {
            setLeaver(undefined);
            onChange((now) => now.filter((other) => other !== leaver.id));
          }}
        />
      )}
    </>
  );
}
