import { Fragment, useDeferredValue, useMemo, useState } from "react";
import type { VaultKind } from "../../../shared/records.ts";
import { useOps } from "../../app/store/store.ts";
import { useRemote } from "../../app/surroundings/remote.ts";
import { NewVaultEntry } from "../entry/NewVaultEntry.tsx";
import { kindNames, matching, sourceOf, type VaultEntry, type VaultPlace } from "../entry/person-vault.ts";
import { useActing } from "../kit/acting.ts";
import { Confirm } from "../kit/Confirm.tsx";
import { Field } from "../kit/Field.tsx";
import { Owners } from "../kit/owners.tsx";
import { Group, LoadingGroup, Row } from "../kit/Settings.tsx";
import { Tabs } from "../kit/Tabs.tsx";
import { Grants } from "./Grants.tsx";
import styles from "./Pages.module.css";
import { Problem } from "./Problem.tsx";
import { Editor } from "./VaultEditor.tsx";
import { VaultRows } from "./VaultRows.tsx";

const notOffered = "云端还不支持这个操作";

const places = [
  { id: "cloud", label: "云端（Bot 的浏览器）" },
  { id: "mac", label: "这台 Mac" },
] as const;

/** The logins, cards, addresses and secrets that the Bots may fill in but never read. */
export function Vault() {
  const { host } = useOps();
  const [place, setPlace] = useState<VaultPlace>("cloud");
  const source = useMemo(() => sourceOf(place, host), [place, host]);
  const { data: entries, error, reload } = useRemote(`vault:${place}`, source.list, { persist: false });
  const { problem: undone, beside } = useActing();
  const problem = undone || (error === notOffered ? "云端还不支持保险库，先在「电脑」页更新一次" : error);
  const [kind, setKind] = useState<VaultKind | "all">("all");
  const [words, setWords] = useState("");
  /** Null once an entry was left. */
  const [editing, setEditing] = useState<{ kind: VaultKind; entry?: VaultEntry } | null>();
  const [deleting, setDeleting] = useState<VaultEntry>();

  // With many entries the list comes after the letter that was typed.
  const wanted = useDeferredValue(words);
  const shown = useMemo(() => matching(entries ?? [], kind, wanted), [entries, kind, wanted]);

  if (editing) {
    const finish = () => {
      void reload();
      setEditing(null);
    };
    return <Editor {...editing} place={place} source={source} onDone={finish} />;
  }

  const choose = (next: VaultPlace) => {
    if (next === place) return;
    setPlace(next);
    setKind("all");
  };

  const tabOf = (id: VaultKind | "all", name: string) => ({
    id,
    label: entries ? `${name} ${matching(entries, id, "").length}` : name,
  });
  // What this Mac keeps is a guest's own.
  const Owned = place === "cloud" ? Owners : Fragment;
  const kinds = [tabOf("all", "全部"), ...source.kinds.map((one) => tabOf(one, kindNames[one]))];

  return (
    <>
      <Tabs className={styles.tabs} label="存放的地方" tabs={places} chosen={place} onChoose={choose} />
      <div className={styles.tools}>
        <Tabs<VaultKind | "all">
          className={styles.tabs}
          label="种类"
          tabs={kinds}
          chosen={kind}
          onChoose={setKind}
        />
        <div className={styles.find}>
          <Field
            value={words}
            placeholder="搜索保险库"
            aria-label="搜索保险库"
            onChange={({ target }) => setWords(target.value)}
          />
          <Owned>
            <NewVaultEntry
              kinds={source.kinds}
              autoFocus={editing === null}
              onChoose={(kind) => setEditing({ kind })}
            />
          </Owned>
        </div>
      </div>
      {!entries && !problem && <LoadingGroup rows={3} />}
      {(entries || problem) && shown.length === 0 && (
        <Group note={!entries?.length && source.empty}>
          <Row
            title={
              problem ||
              (entries?.length
                ? "没有符合的项目。"
                : "还没有保存任何内容。通过「新项目」添加登录信息、卡片或联系信息。")
            }
          />
        </Group>
      )}
      {shown.length > 0 && (
        <Group>
          {problem && <Row tone="danger" title={<Problem>{problem}</Problem>} />}
          <Owned>
            <VaultRows entries={shown} onEdit={setEditing} onDelete={setDeleting} />
          </Owned>
        </Group>
      )}
      {place === "cloud" && <Grants />}
      {deleting && (
        <Confirm
          title={`删除「${deleting.label}」？`}
          action="删除"
          danger
          onConfirm={() => {
            setDeleting(undefined);
            void beside(
              async () => {
                await source.remove(deleting.id);
                await reload();
              },
              undefined,
              "没删掉",
            );
          }}
          onCancel={() => setDeleting(undefined)}
        >
          删除后找不回来，Bot 也用不了了。
        </Confirm>
      )}
    </>
  );
}
