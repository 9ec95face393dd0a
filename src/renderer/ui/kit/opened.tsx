import { type ComponentType, type CSSProperties, type ReactNode, useEffect, useState } from "react";
import { flushSync } from "react-dom";
import { Button } from "./Button.tsx";
import { Caught } from "./Caught.tsx";
import { type Code, useCode } from "./code.ts";
import { Empty } from "./Empty.tsx";
import { Meanwhile } from "./Meanwhile.tsx";
import { soon } from "./needed.tsx";
import type { OpeningProps } from "./Opening.tsx";
import { usePage } from "./page.ts";
import { whenWritten } from "./pauses.ts";
import { Walker } from "./Walker.tsx";

/** Where a screen stands: over the window, or beside what opened it. A menu has no field for what is typed meanwhile. */
type Stand = "over" | "beside" | "menu";

interface Closable {
  onClose?(): void;
}

/** So long nothing shows: most code is here before. */
const patienceMs = 200;

interface Screen<P> extends Code<P> {
  stand: Stand;
}

/**
 * A screen whose code comes when it is first opened: `opened(async () => (await import("./Big.tsx")).Big)`. While it
 * comes, and when it does not, the person sees so, and can try again. What they type meanwhile is for the field in which
 * it begins. Beside what opened it, it takes no letters yet: where one begins to write there, it has to be `ready` before.
 */
export function opened<P extends object>(
  load: Screen<P>["load"],
  stand: Stand = "over",
  ready = false,
): ComponentType<P> {
  const screen: Screen<P> = { load, stand };
  if (ready) soon(screen);
  return (props) => <Opened screen={screen} props={props} />;
}

function Opened<P extends object>({ screen, props }: { screen: Screen<P>; props: P }) {
  const { stand } = screen;
  const { View, failed, again } = useCode(screen);
  const [slow, setSlow] = useState(false);
  const waits = !View && !failed;
  useEffect(() => {
    if (!waits) return;
    const timer = setTimeout(whenWritten, patienceMs, () => flushSync(() => setSlow(true)));
    return () => clearTimeout(timer);
  }, [waits]);

  const { onClose } = props as Closable;
  const around = { stand, onClose };
  if (View) {
    return (
      <Caught shown={(again) => <Excuse {...around} onAgain={again} />}>
        <View {...props} />
      </Caught>
    );
  }
  if (failed) return <Missing {...around} onAgain={again} />;
  const meanwhile = stand === "over" && <Meanwhile onClose={onClose} />;
  return slow ? (
    <Around {...around}>
      {meanwhile}
      <div style={{ display: "grid", placeItems: "center", minHeight: 160 }}>
        <Walker label="正在打开" />
      </div>
    </Around>
  ) : (
    meanwhile
  );
}

interface ExcuseProps extends Closable {
  stand: Stand;
  title?: string;
  action?: string;
  onAgain(): void;
}

const Excuse = ({ title = "这里没能打开", action = "再试一次", onAgain, ...around }: ExcuseProps) => (
  <Around {...around}>
    <Empty title={title}>
      <Button tone="main" onClick={onAgain}>
        {action}
      </Button>
      {around.onClose && <Button onClick={around.onClose}>关闭</Button>}
    </Empty>
  </Around>
);

/** An installed application has its code beside it: what isn't there belongs to a version that has gone since. */
function Missing(excuse: ExcuseProps) {
  const { host } = usePage();
  if (host.kind !== "desktop") return <Excuse {...excuse} />;
  const title = "Halvex Bot 更新过了，重新打开才能接着用";
  return <Excuse {...excuse} title={title} action="重新打开" onAgain={() => void host.relaunch()} />;
}

const Around = ({ stand, onClose = () => {}, children }: Closable & { stand: Stand; children: ReactNode }) =>
  stand === "beside" ? (
    <aside style={{ flex: "0 0 320px", minWidth: 0, boxShadow: "inset 0.5px 0 var(--line)" }}>
      {children}
    </aside>
  ) : (
    <Over onClose={onClose}>{children}</Over>
  );

const opening: Code<OpeningProps> = { load: async () => (await import("./Opening.tsx")).Opening };
soon(opening);

const unseen: CSSProperties = { position: "fixed", opacity: 0, pointerEvents: "none" };
const alone: CSSProperties = {
  display: "grid",
  position: "fixed",
  inset: 0,
  zIndex: "var(--z-sheet)",
  placeItems: "center",
  background: "var(--raised)",
};

/** Until the sheet comes, nothing is seen, but what is typed is taken. Where it does not, the words stand by themselves. */
function Over(props: OpeningProps) {
  const { View, failed } = useCode(opening);
  if (View) return <View {...props} />;
  return <aside style={failed ? alone : unseen}>{props.children}</aside>;
}
