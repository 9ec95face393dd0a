import { useMemo } from "react";
import { record, string } from "../../../shared/read.ts";
import { changeConfig, readConfig } from "../../app/configuration.ts";
import { useStore } from "../../app/store/store.ts";
import { useRemote } from "../../app/surroundings/remote.ts";
import { Button } from "../kit/Button.tsx";
import { useMember } from "../kit/page.ts";
import { Group, Row } from "../kit/Settings.tsx";
import { SkeletonBar } from "../kit/Skeleton.tsx";
import styles from "./Pages.module.css";
import { ChoiceRow } from "./rows.tsx";

/** The time zone by which the Bots' routines run. */
export function Timezone() {
  const [ready, store] = useStore(({ link }) => link.phase === "ready");
  const guest = useMember();
  const {
    data: zone,
    error,
    reload,
  } = useRemote("time zone", async () => {
    const { agents } = (await readConfig(store.host)).config;
    return { name: string(record(record(agents).defaults).userTimezone) || undefined };
  });
  // The computer travels while the page is open.
  const here = Intl.DateTimeFormat().resolvedOptions().timeZone;

  const options = useMemo(() => {
    const others = Intl.supportedValuesOf("timeZone").filter((name) => name !== here);
    const known = !zone?.name || zone.name === here || others.includes(zone.name);
    return [
      ...(known ? [] : [{ value: zone.name!, label: zone.name! }]),
      { value: here, label: `自动检测（${here}）` },
      ...others.map((name) => ({ value: name, label: name })),
    ];
  }, [zone?.name, here]);

  const save = async (name: string) => {
    await changeConfig(store, "通用设置", { agents: { defaults: { userTimezone: name } } });
    await reload();
  };

  const row = { title: "时区", note: `新设的定时任务按这个时区算${guest ? "，只有主人能改" : ""}` };
  return (
    <Group title="Bot" id="bot" owners>
      {ready && zone ? (
        <ChoiceRow {...row} value={zone.name ?? here} options={options} onChange={save} />
      ) : (
        <Row {...row}>
          {!ready ? <span className={styles.value}>连上后才能看</span> : !error && <SkeletonBar width={96} />}
        </Row>
      )}
      {ready && !zone && error && (
        <Row title="没读到" note={error} tone="danger">
          <Button size={28} onClick={() => void reload()}>
            重试
          </Button>
        </Row>
      )}
    </Group>
  );
}
