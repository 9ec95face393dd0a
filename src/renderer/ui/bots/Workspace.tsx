import { Fragment, useCallback, useRef } from "react";
import { plainFileName } from "../../../shared/file-name.ts";
import { keyOf } from "../../app/model/session-keys.ts";
import { useStore } from "../../app/store/store.ts";
import { IconButton } from "../kit/Button.tsx";
import { Field } from "../kit/Field.tsx";
import { Icon } from "../kit/Icon.tsx";
import { SkeletonRows } from "../kit/Skeleton.tsx";
import { FileRows } from "./FileRows.tsx";
import styles from "./Panel.module.css";
import { Section } from "./Section.tsx";
import { useFolder } from "./useFolder.ts";
import type { WorkspaceEntry } from "./workspace.ts";

/** The files in a Bot's own folder. */
export function Workspace({ id }: { id: string }) {
  const [local, store] = useStore(({ link }) => link.place === "local");
  const { host } = store;
  const { path, turnTo, words, setWords, search, listing, error } = useFolder(id);

  const field = useRef<HTMLInputElement>(null);
  const enter = useCallback(
    (folder: string) => {
      // What was pressed by a key goes with its folder, and would take the focus out of the panel.
      if (document.activeElement?.matches(":focus-visible")) field.current?.focus();
      turnTo(folder);
    },
    [turnTo],
  );
  const open = useCallback(
    ({ folder, path, name }: WorkspaceEntry) => {
      if (folder) return enter(path);
      const key = keyOf(id);
      store.peek(id, {
        name,
        label: plainFileName(path),
        load: () => host.workspaceRead(key, path),
        save: () => host.workspaceSave(key, path, name),
        ...(local && { reveal: () => host.workspaceReveal(key, path) }),
      });
    },
    [enter, id, store, host, local],
  );

  return (
    <>
      <div className={styles.find}>
        <Icon name="search" size={14} />
        <Field
          ref={field}
          value={words}
          placeholder="在它的文件里找"
          aria-label="在它的文件里找"
          onChange={({ target }) => setWords(target.value)}
        />
        {words && (
          <IconButton name="close" label="清除" size={24} iconSize={13} onClick={() => setWords("")} />
        )}
      </div>
      {!listing && error && (
        <p className={styles.alone}>
          {/unknown method/i.test(error)
            ? "这台电脑上的 Bot 引擎还不支持看文件，更新一下就有了。"
            : `读不到它的文件：${error}`}
        </p>
      )}
      {!listing && !error && (
        <Section title={path ? path.slice(path.lastIndexOf("/") + 1) : "最近改过的"}>
          <SkeletonRows count={4} />
        </Section>
      )}
      {listing && (
        <>
          {!path && !search && listing.recent.length > 0 && (
            <Section title="最近改过的">
              <FileRows entries={listing.recent} placed onOpen={open} />
            </Section>
          )}
          <Section
            title={search ? `找到 ${listing.entries.length} 个` : <Trail path={path} onEnter={enter} />}
          >
            <FileRows
              key={`${path}:${search}`}
              entries={listing.entries}
              placed={search !== ""}
              onOpen={open}
            />
            {listing.entries.length === 0 && (
              <p className={styles.note}>{search ? "没找到" : "这里是空的"}</p>
            )}
          </Section>
          <p className={styles.below}>这是它自己电脑上的文件夹。点开能看、能存下来，也能直接问它这个文件。</p>
        </>
      )}
    </>
  );
}

/** The way down to the folder that is shown. */
function Trail({ path, onEnter }: { path: string; onEnter(path: string): void }) {
  const names = path ? path.split("/") : [];
  return (
    <span className={styles.trail}>
      <button type="button" data-far={names.length > 0 || undefined} onClick={() => onEnter("")}>
        它的工作区
      </button>
      {names.map((name, index) => {
        const upTo = names.slice(0, index + 1).join("/");
        return (
          <Fragment key={upTo}>
            ›
            <button
              type="button"
              data-far={index < names.length - 1 || undefined}
              onClick={() => onEnter(upTo)}
            >
              {name}
            </button>
          </Fragment>
        );
      })}
    </span>
  );
}
