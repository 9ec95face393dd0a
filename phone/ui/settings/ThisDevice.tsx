/*
 * Explains what Bots can do on this device and, except on a phone, lets the person choose whether
 * they may run things there. The choice is read from the host and written back to it, and the row
 * appears only once that reading has succeeded.
 */
import { useEffect, useState } from "react";
import { onMac } from "../../../src/renderer/ui/kit/mac.ts";
import { usePhone } from "../../../src/renderer/ui/kit/page.ts";
import { Choice, Group, Row } from "../../../src/renderer/ui/kit/Settings.tsx";
import type { LocalSettings } from "../../../src/shared/records.ts";
import { useOps } from "../../store/store.ts";

/**
 * The values are sent to the host as they stand, so they must remain members of
 * LocalSettings["execution"]; the cast further down hides a mismatch from the compiler.
 */
const executions = [
  { value: "ask", label: "每次询问" },
  { value: "always", label: "始终允许" },
  { value: "never", label: "从不允许" },
];

/** What Bots may do on this device. */
export function ThisDevice() {
  const { host } = useOps();
  const phone = usePhone();
  const [local, setLocal] = useState<LocalSettings>();
  useEffect(() => {
    // On a phone nothing is read, so local stays undefined and the row never appears.
    if (!phone) void host.local().then(setLocal, () => {});
  }, [host, phone]);
  // The Mac is tested first, so the phone text is reached only when onMac is false.
  const note = onMac
    ? "这台 Mac 上的日历、提醒事项、命令行这些，Bot 要用时会先在对话里问你。具体哪些能用在「权限」里开关。"
    : phone
      ? "手机上不让 Bot 碰本机的东西。日历、命令行、保险库这些在你的 Mac 上用，开关也在 Mac 的设置里。"
      : "Bot 用你电脑上的东西，目前只在 Mac 上可以。";
  return (
    <Group title="你的电脑" id="this-mac" note={note}>
      {local && (
        <Row title="在这台电脑上执行" note="Bot 想在这台电脑上打开文件、运行命令时怎么办">
          <Choice
            label="在这台电脑上执行"
            value={local.execution}
            options={executions}
            onChange={(value) =>
              void host.setLocal({ execution: value as LocalSettings["execution"] }).then(setLocal, () => {})
            }
          />
        </Row>
      )}
    </Group>
  );
}
