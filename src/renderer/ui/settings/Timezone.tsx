import { useCallback, useEffect, useMemo, useRef, useState } from "react";
import { record, string } from "../../../shared/read.ts";
import { messageOf } from "../../../shared/scrub.ts";
import { changeConfig, readConfig } from "../../app/configuration.ts";
import { useStore } from "../../app/store/store.ts";
import { Button } from "../kit/Button.tsx";
import { Choice, Group, Row } from "../kit/Settings.tsx";
import { SkeletonBar } from "../kit/Skeleton.tsx";
import styles from "./Pages.module.css";

/** The time zone by which the Bots' routines run. */
export function Timezone() {
  const [{ ready, limited }, store] = useStore(({ link }) => ({
    ready: link.phase === "ready",
    limited: link.access === "limited",
  }));
  const [zone, setZone] = useState<{ name?: string }>();
  const [problem, setProblem] = useState("");
  const saving = useRef(false);
  // The computer travels while the page is open.
  const here = Intl.DateTimeFormat().resolvedOptions().timeZone;

  const read = useCallback(async () => {
    try {
      const { agents } = (await readConfig(store.host)).config;
      setZone({ name: string(record(record(agents).defaults).userTimezone) || undefined });
      setProblem("");
    } catch (error) {
      setProblem(messageOf(error));
    }
  }, [store]);
  useEffect(() => {
    if (ready) void read();
  }, [ready, read]);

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
    if (limited || saving.current) return;
    saving.current = true;
    try {
      await changeConfig(store, "通用设置", { agents: { defaults: { userTimezone: name } } });
      await read();
    } catch (error) {
      setProblem(messageOf(error));
    }
    saving.current = false;
  };

  return (
    <Group title="Bot" id="bot">
      <Row title="时区" note={`定时任务按这个时区算${limited ? "，只有主人能改" : ""}`}>
        {!ready ? (
          <span className={styles.value}>连上后才能看</span>
        ) : zone || problem ? (
          <Choice
            label="时区"
            value={zone?.name ?? here}
            options={options}
            onChange={(name) => void save(name)}
          />
        ) : (
          <SkeletonBar width={96} />
        )}
      </Row>
      {problem && (
        <Row title="没读到" note={problem} tone="danger">
          <Button size={28} onClick={() => void read()}>
            重试
          </Button>
        </Row>
      )}
    </Group>
  );
}
