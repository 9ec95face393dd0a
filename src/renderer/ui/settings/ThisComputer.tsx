import { useEffect, useState } from "react";
import type { LocalSettings } from "../../../shared/records.ts";
import { useStore } from "../../app/store/store.ts";
import { macAbilities } from "../kit/mac.ts";
import { Choice, Group, Row } from "../kit/Settings.tsx";

const executions = [
  { value: "ask", label: "每次询问" },
  { value: "always", label: "始终允许" },
  { value: "never", label: "从不允许" },
];

/** What happens when a Bot wants to do something on the computer before the person. */
export function ThisComputer({ onProblem }: { onProblem(error: unknown): void }) {
  const [local, { host }] = useStore(({ link }) => link.place === "local");
  const [settings, setSettings] = useState<LocalSettings>();

  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each place
  useEffect(() => {
    host.local().then(setSettings, () => {});
  }, [local]);

  return (
    <Group
      title="你的电脑"
      id="this-mac"
      note={!macAbilities && "目前只有 Mac 能让 Bot 用这台电脑上的东西。"}
    >
      <Row
        title="在这台电脑上执行"
        note="Bot 要在这台电脑上打开文件、运行命令时怎么办。能用哪些在「权限」里开关。"
      >
        {settings && (
          <Choice
            label="在这台电脑上执行"
            value={settings.execution}
            options={executions}
            onChange={(execution) =>
              void host
                .setLocal({ execution: execution as LocalSettings["execution"] })
                .then(setSettings, onProblem)
            }
          />
        )}
      </Row>
    </Group>
  );
}
