import { isTerminal, toolModeNames } from "../../../shared/local.ts";
import type { LocalSettings } from "../../../shared/records.ts";
import { useStore } from "../../app/store/store.ts";
import { useRemote } from "../../app/surroundings/remote.ts";
import { macAbilities } from "../kit/mac.ts";
import { Group, Row } from "../kit/Settings.tsx";
import { ChoiceRow } from "./rows.tsx";

const executions = [
  { value: "ask", label: "每次询问" },
  { value: "always", label: "始终允许" },
  { value: "never", label: "从不允许" },
];

/** What else decides about commands, or what the choice leaves out. */
function besides({ execution, channels, tools }: LocalSettings): string {
  const mode = tools["shell.run"];
  if (channels.shell === false) return "「命令行」现在关着，什么命令都不会运行。";
  if (mode) return `「运行命令」在那里单独设成了「${toolModeNames[mode]}」，现在照那个来。`;
  return execution === "always" ? "会改动东西的命令，每次还是会问你。" : "";
}

/** Commands that are typed into such an application know nothing of the choice. */
function around({ channels, readApps }: LocalSettings): string {
  const terminal = channels.screen !== false && readApps.find(isTerminal);
  return terminal ? `不过「${terminal.name}」在「始终允许的 App」里，Bot 在那里运行命令不会问你。` : "";
}

/** What happens when a Bot wants to do something on the computer before the person. */
export function ThisComputer() {
  const [place, { host }] = useStore(({ link }) => link.place);
  const { data: settings, update } = useRemote("this computer", () => host.local(), {
    persist: false,
    anew: place,
  });
  const row = {
    title: "在这台电脑上执行",
    note: "Bot 要在这台电脑上打开文件、运行命令时怎么办。能用哪些在「权限」里开关。",
  };

  return (
    <Group
      title="你的电脑"
      id="this-mac"
      note={!macAbilities && "目前只有 Mac 能让 Bot 用这台电脑上的东西。"}
    >
      {settings ? (
        <ChoiceRow
          {...row}
          note={row.note + besides(settings) + around(settings)}
          value={settings.execution}
          options={executions}
          onChange={async (execution) =>
            update(await host.setLocal({ execution: execution as LocalSettings["execution"] }))
          }
        />
      ) : (
        <Row {...row} />
      )}
    </Group>
  );
}
