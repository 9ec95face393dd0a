/*
 * Shows the app's name, the app version with its platform, and the cloud computer's image. The app
 * facts come from the host's info call and the image from the cloud state, so the two halves fill
 * in independently. It changes nothing and takes no props.
 */
import { useCloudComputer } from "../../../src/renderer/app/cloud-computer.ts";
import { brandLook } from "../../../src/renderer/app/model/looks.ts";
import { useRemote } from "../../../src/renderer/app/surroundings/remote.ts";
import { Avatar } from "../../../src/renderer/ui/kit/Avatar.tsx";
import { Group, Row } from "../../../src/renderer/ui/kit/Settings.tsx";
import { useOps } from "../../store/store.ts";
import styles from "./Settings.module.css";
import { versionOf } from "./version.ts";

/**
 * A platform without an entry is shown under its raw name: "darwin" becomes "macOS", while "linux"
 * stays "linux".
 */
const systems: Readonly<Record<string, string>> = { darwin: "macOS", ios: "iOS" };

/** Which version this is, and of what. */
export function About() {
  const { host } = useOps();
  const { image, vezuzido } = useCloudComputer(host).cloud;
  const { data: info } = useRemote("info", () => host.info());
  // Stays undefined until the info has arrived, which leaves the row without a note.
  const platform = info && (systems[info.platform] ?? info.platform);
  return (
    <>
      <header className={styles.brand}>
        <Avatar look={brandLook} size={72} />
        <b>Halvex Bot</b>
        <small>{info && versionOf(info)}</small>
      </header>
      <Group title="更新" note="还没有自动更新的分发渠道，新版本会单独发给你。">
        <Row title="这个 App" note={platform}>
          <span className={styles.value}>{info?.version}</span>
        </Row>
        <Row title="云电脑" note={vezuzido && `VezuZido ${vezuzido}`}>
          <span className={styles.value}>{image ?? "—"}</span>
        </Row>
      </Group>
    </>
  );
}
