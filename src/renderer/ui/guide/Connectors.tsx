import { useCallback, useEffect, useState } from "react";
import { messageOf } from "../../../shared/scrub.ts";
import { awaitSignIn, beginSignIn } from "../../app/app-sign-in.ts";
import { connected, loadDirectory } from "../../app/connectors.ts";
import { useRemote } from "../../app/surroundings/remote.ts";
import { AppTile } from "../kit/AppTile.tsx";
import { Button } from "../kit/Button.tsx";
import { open } from "../kit/outside.ts";
import { usePage } from "../kit/page.ts";
import { SkeletonRows } from "../kit/Skeleton.tsx";
import { Spinner } from "../kit/Spinner.tsx";
import styles from "./Onboarding.module.css";
import { linkedNames, linkOf, offeredApps } from "./steps.ts";

interface ConnectorsProps {
  /** The apps that go with the person's work. */
  wanted?: readonly string[];
  onLinked(names: readonly string[]): void;
}

/** A few apps to connect at once. */
export function Connectors({ wanted, onLinked }: ConnectorsProps) {
  const { host } = usePage();
  const { data, error, reload } = useRemote("connectors", () => loadDirectory(host));
  const [waited, setWaited] = useState<{ app: string; id: string; since: number }>();
  const [problem, setProblem] = useState("");
  const directory = data ?? (error ? { catalog: [], connections: [] } : undefined);

  useEffect(() => {
    if (data) onLinked(linkedNames(data));
  }, [data, onLinked]);
  useEffect(() => {
    if (!waited) return;
    return awaitSignIn(host, waited.id, {
      since: waited.since,
      onEnd() {
        setWaited(undefined);
        void reload();
      },
    });
  }, [host, waited, reload]);

  const connect = useCallback(
    async (app: string, since: number) => {
      setProblem("");
      try {
        const { url, waited: id } = await beginSignIn(host, app, false);
        open(url);
        setWaited({ app, id, since });
      } catch (reason) {
        setProblem(messageOf(reason));
      }
    },
    [host],
  );

  if (!directory) return <SkeletonRows count={4} />;
  const apps = offeredApps(directory, wanted);
  return (
    <div className={styles.apps}>
      {apps.length === 0 && <p>现在没有可以一键连接的应用，之后在「连接应用」里看。</p>}
      {apps.map(({ id, name, summary }) => {
        const link = linkOf(directory, id);
        const on = link !== undefined && connected(link);
        return (
          <div key={id}>
            <AppTile id={id} name={name} size={36} />
            <span className={styles.app}>
              让 Halvex Bot 使用 {name}
              <small>{(on && link.account) || summary}</small>
            </span>
            {on ? (
              <em>✓ 已连接</em>
            ) : waited?.app === id ? (
              <em data-waits>
                <Spinner />
                在浏览器里授权
              </em>
            ) : (
              <Button
                size={28}
                disabled={waited !== undefined}
                onClick={() => void connect(id, link?.checkedAt ?? 0)}
              >
                连接
              </Button>
            )}
          </div>
        );
      })}
      {(problem || error) && (
        <p role="alert" data-wrong>
          {problem || error}
        </p>
      )}
    </div>
  );
}
