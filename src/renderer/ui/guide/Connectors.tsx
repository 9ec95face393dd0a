import { useEffect } from "react";
import { connected, connectionOf } from "../../app/connectors.ts";
import { useDirectory } from "../../app/directory.ts";
import { beginSignIn, useSignIns } from "../../app/sign-ins.ts";
import { AppTile } from "../kit/AppTile.tsx";
import { useActing } from "../kit/acting.ts";
import { Button } from "../kit/Button.tsx";
import { open } from "../kit/outside.ts";
import { usePage } from "../kit/page.ts";
import { SkeletonRows } from "../kit/Skeleton.tsx";
import { Spinner } from "../kit/Spinner.tsx";
import styles from "./Onboarding.module.css";
import { linkedNames, offeredApps } from "./steps.ts";

interface ConnectorsProps {
  /** The apps that go with the person's work. */
  wanted?: readonly string[];
  onLinked(names: readonly string[]): void;
}

/** A few apps to connect at once. */
export function Connectors({ wanted, onLinked }: ConnectorsProps) {
  const { host } = usePage();
  const { known: directory, problem: unread } = useDirectory(host);
  const signIns = useSignIns(host);
  const { busy, problem, act } = useActing();

  useEffect(() => {
    if (directory) onLinked(linkedNames(directory));
  }, [directory, onLinked]);

  const connect = (app: string, since?: number) =>
    act(
      app,
      () => beginSignIn(host, app, false),
      ({ url, waited }) => {
        open(url);
        signIns.wait(app, waited, since);
      },
    );

  if (!directory) return <SkeletonRows count={4} />;
  const offered = offeredApps(directory, wanted);
  return (
    <div className={styles.apps}>
      {offered.length === 0 && <p>现在没有可以一键连接的应用，之后在「连接应用」里看。</p>}
      {offered.map(({ id, name, summary }) => {
        const link = connectionOf(id, directory.connections);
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
            ) : signIns.waits(id) ? (
              <em data-waits>
                <Spinner />
                在浏览器里授权
              </em>
            ) : (
              <Button
                size={28}
                aria-description={name}
                disabled={busy !== "" || offered.some((one) => signIns.waits(one.id))}
                onClick={() => void connect(id, link?.checkedAt)}
              >
                连接
              </Button>
            )}
          </div>
        );
      })}
      {(problem || unread) && (
        <p role="alert" data-wrong>
          {problem || unread}
        </p>
      )}
    </div>
  );
}
