import { Connect as Joining } from "../../../src/renderer/ui/connect/Connect.tsx";
import type { Host } from "../../../src/shared/channels.ts";
import type { PhoneHost } from "../../host/host.ts";
import { useOps } from "../../store/store.ts";

/** What the phone shows while it has no gateway. */
export function Connect() {
  const store = useOps();
  const { appleSignIn }: Host & Pick<PhoneHost, "appleSignIn"> = store.host;
  return (
    <Joining
      promise="住在云电脑里的 Bot 团队，一直开着，替你把事情做完"
      lines={["住在云电脑里的 Bot，一直开着", "替你把事情做完"]}
      owner="云电脑的主人"
      apple={appleSignIn}
    />
  );
}
