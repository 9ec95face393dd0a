/*
 * Leads through the apps within one sheet: `view` says whether the catalog, the connected ones,
 * the form for an own server or a single app is shown. The directory feeds all of them but that
 * form, and after a change it is loaded again through `reload`. A single app is looked up in the
 * catalog, whose entry decides between signing in and pasting. useSkills stands apart from this
 * and asks the host what a Bot has learned.
 */
import { useState } from "react";
import { appOf, connected, connectionOf, unknownText } from "../../../src/renderer/app/connectors.ts";
import { useDirectory } from "../../../src/renderer/app/directory.ts";
import { useSignIns } from "../../../src/renderer/app/sign-ins.ts";
import { useRemote } from "../../../src/renderer/app/surroundings/remote.ts";
import { AppTile } from "../../../src/renderer/ui/kit/AppTile.tsx";
import { Button } from "../../../src/renderer/ui/kit/Button.tsx";
import { Field } from "../../../src/renderer/ui/kit/Field.tsx";
import { leave } from "../../../src/renderer/ui/kit/layers.ts";
import { appLogos } from "../../../src/renderer/ui/kit/logos.ts";
import { record, records, string } from "../../../src/shared/read.ts";
import { useOps, useStore } from "../../store/store.ts";
import { PhoneSheet } from "../kit/PhoneSheet.tsx";
import styles from "./Apps.module.css";
import { Authorize } from "./Authorize.tsx";
import { Browse } from "./Browse.tsx";
import { Connected } from "./Connected.tsx";
import { Custom } from "./Custom.tsx";
import { Paste } from "./Paste.tsx";

interface AppsProps {
  /** The app to open at, or "connected". */
  start?: string;
  onClose(): void;
}

type View = "browse" | "custom" | "connected" | { id: string };

/** The apps and servers that the Bots can use. */
export function Apps({ start, onClose }: AppsProps) {
  const { host } = useOps();
  // "connected" is the one start that names a view; any other text is taken for the id of an app.
  const [view, setView] = useState<View>(!start ? "browse" : start === "connected" ? start : { id: start });
  // Kept here and not in Browse, so the search is still there when the person comes back from an
  // app.
  const [query, setQuery] = useState("");
  const { known, problem, servers, reload } = useDirectory(host);
  const signIns = useSignIns(host);
  // Counts connections, not apps: two accounts of one app and one ready server make 3.
  const count =
    (known?.connections.filter(connected).length ?? 0) +
    servers.filter(({ state }) => state === "ready").length;

  // The set shows an app with two accounts once. Apps without a logo of their own are left out, so
  // there may be fewer tiles than the count says.
  const logos = [...new Set(known?.connections.filter(connected).map(appOf))].filter((id) =>
    Object.hasOwn(appLogos, id),
  );

  // Goes through `leave`, because a form that is open may hold something the person has typed.
  const browse = () => leave(() => setView("browse"));
  const open = (id: string) => setView({ id });
  const content = () => {
    if (view === "browse")
      return (
        <Browse
          directory={known}
          problem={problem}
          query={query}
          onOpen={open}
          onCustom={() => setView("custom")}
        />
      );
    if (view === "connected")
      return <Connected connections={known?.connections} problem={problem} servers={servers} onOpen={open} />;
    if (view === "custom")
      return (
        <Custom
          onDone={() => {
            // Loaded again before the view changes, so that the new server can turn up in the
            // list.
            reload();
            setView("connected");
          }}
        />
      );
    if (!known) return null;
    // The id may be that of an app or of a connection. The catalog is searched for the id itself
    // first, then for the app behind the connection; misses become empty lists, so [0] is the
    // first hit. With "mail" in the catalog, a connection "mail-2" of that app ends at the entry
    // "mail".
    const link = connectionOf(view.id, known.connections);
    // A second account of an app has an id of its own.
    const entry = [view.id, link && appOf(link)].flatMap(
      (wanted) => known.catalog.find(({ id }) => id === wanted) ?? [],
    )[0];
    // A connection without an entry in the catalog was set up by hand and is managed elsewhere.
    // Without a connection either, the directory's problem is told before the id is called
    // unknown.
    if (!entry)
      return (
        <p className={styles.note}>
          {link
            ? `${link.name || link.id}是自定义的，在 Bot 的对话里管理它。`
            : problem || unknownText(view.id)}
        </p>
      );
    const props = { link, onChanged: reload };
    // Another entry may offer the same app by a different way in. The person then gets a link to
    // it, which opens that entry under its own id; the key below gives it fresh state.
    const alternate = known.catalog.find(({ alternateOf }) => alternateOf === entry.id)?.id;
    return entry.kind === "oauth" ? (
      <Authorize
        key={view.id}
        entry={entry}
        signIns={signIns}
        {...props}
        onPaste={alternate ? () => open(alternate) : undefined}
      />
    ) : (
      <Paste key={view.id} entry={entry} {...props} />
    );
  };

  return (
    <PhoneSheet
      label="连接应用"
      title={view === "connected" ? "你的插件" : view === "browse" ? "连接应用" : undefined}
      page={typeof view === "string" ? view : view.id}
      width={640}
      onBack={view === "browse" ? undefined : browse}
      onClose={onClose}
      end={
        view === "browse" && (
          <Button size={36} tone="bare" disabled={!known} onClick={() => setView("connected")}>
            {logos.slice(0, 4).map((id) => (
              <AppTile key={id} id={id} name="" size={18} />
            ))}
            {known ? `已连接 ${count} 个` : "已连接"}
          </Button>
        )
      }
      foot={
        view === "browse" && (
          <div className={styles.search}>
            <Field
              placeholder="搜索应用和技能"
              aria-label="搜索应用和技能"
              value={query}
              onChange={({ target }) => setQuery(target.value)}
            />
          </div>
        )
      }
    >
      <div className={styles.groups}>{content()}</div>
    </PhoneSheet>
  );
}

/**
 * Matches anywhere in the source, so "agent-workspace" counts as learned and "bundled" does not.
 */
const learned = /workspace|workshop|managed|personal|agent/;

/** What the primary Bot has learned by itself or from the person. */
export function useSkills(): readonly { name: string; summary: string }[] | undefined {
  // Falls back to the open chat when there is no primary Bot. With neither, the key below is
  // empty, and `bot!` relies on nothing being asked then.
  const [bot, { host }] = useStore(({ defaultId, selection }) => defaultId ?? selection);
  const { data } = useRemote(bot && `learned ${bot}`, async () => {
    const { skills } = record(await host.call("skills.status", { agentId: bot! }));
    // The reply is read field by field, as its shape is not checked elsewhere. A skill without a
    // name is dropped, since the name is what it is shown by.
    return records(skills).flatMap(({ name, description, source }) =>
      string(name) && learned.test(string(source))
        ? { name: string(name), summary: string(description) }
        : [],
    );
  });
  return data;
}
