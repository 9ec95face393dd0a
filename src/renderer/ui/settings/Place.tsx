/*
 * Lets the person choose whether the Bots run on this Mac or in the cloud. The status belongs to
 * the parent: a move goes to the host, and onStatus carries its result back up. What the session
 * says about the cloud shapes the wording and decides whether the group appears.
 */
import { record } from "../../../shared/read.ts";
import type { Place as PlaceName, PlaceStatus } from "../../../shared/records.ts";
import { useOps } from "../../app/store/store.ts";
import { useRemote } from "../../app/surroundings/remote.ts";
import { useActing } from "../kit/acting.ts";
import { macAbilities } from "../kit/mac.ts";
import { Choice, Group, Row } from "../kit/Settings.tsx";

interface PlaceProps {
  status?: PlaceStatus;
  onStatus(status: PlaceStatus): void;
}

/** Where the Bots run: on this Mac, or on a cloud computer. */
export function Place({ status, onStatus }: PlaceProps) {
  const { host } = useOps();
  const { data: offer } = useRemote("place", async () => {
    // Only an explicit false closes something off, so an answer lacking these fields counts as
    // allowed and offered.
    const { cloud, open } = record(await host.session("/session/place"));
    return { allowed: cloud !== false, offered: open !== false };
  });
  // The same lenient assumption holds until the answer is there.
  const cloud = offer ?? { allowed: true, offered: true };
  const { busy, problem, act } = useActing();

  // With the cloud not offered, the group disappears only for someone who is on this Mac. Someone
  // already in the cloud keeps it, or they would have no way back from here.
  if (!status || !macAbilities || (!cloud.offered && status.place === "local")) return null;

  const moving = busy !== "";
  // Picking the current place does nothing. Otherwise the place serves as the action's name, which
  // makes busy non-empty and disables the choice until the move is over.
  const move = (place: PlaceName) => {
    // biome-ignore lint/correctness/useHookAtTopLevel: a request to the shell, named long before
    if (place !== status.place) void act(place, () => host.usePlace(place), onStatus);
  };

  const here = status.place === "local";
  // Changes just the explanation above. The cloud option gets its Pro label from the same answer
  // but can still be picked.
  const closed = !cloud.allowed && here;
  const unreached = here ? "从这台 Mac 上，Bot 可能连不到你自己网络里的其他设备。" : "";
  return (
    <Group
      title="Bot 在哪里运行"
      id="place"
      note={`${
        closed
          ? "「Mac 关着也运行」是 Pro 的功能：开通之后 Bot 能在云端跑，例行和事件到点就执行，云端醒着每小时扣 100 积分。"
          : "默认跑在你自己的电脑上。这台 Mac 和云端各是一套独立的 Bot 和对话，切换不会搬过去。云端醒着每小时 100 积分。"
      }${unreached}`}
    >
      <Row
        title="运行在"
        note={problem || noteOf(status, moving)}
        tone={(problem || status.error) && !moving ? "warning" : undefined}
      >
        <Choice
          label="运行在"
          value={status.place}
          options={[
            { value: "local", label: "这台 Mac" },
            { value: "cloud", label: cloud.allowed ? "云端（Mac 关着也运行）" : "云端（Pro）" },
          ]}
          disabled={moving}
          onChange={(place) => move(place as PlaceName)}
        />
      </Row>
    </Group>
  );
}

/**
 * The order sets what wins. During a move the step or a general text comes first, so an error from
 * before isn't shown as if it were about this move. After that an error outranks the plain
 * description of the place.
 */
function noteOf({ step, error, place, running }: PlaceStatus, moving: boolean): string {
  if (moving || step) return step ?? "正在切换…";
  if (error) return error;
  if (place === "cloud") return "Bot 在云端，Mac 关着例行也到点执行，醒着每小时 100 积分";
  return running
    ? "Bot 和对话都在这台 Mac 上，Mac 睡着时 Bot 也会停"
    : "这台 Mac 上的 Bot 没在运行，过一会儿会自己重启";
}
