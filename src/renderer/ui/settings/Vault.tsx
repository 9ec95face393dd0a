import { useCallback, useDeferredValue, useEffect, useMemo, useRef, useState } from "react";
import type { VaultKind } from "../../../shared/records.ts";
import { messageOf } from "../../../shared/scrub.ts";
import { useOps } from "../../app/store/store.ts";
import { gatewayBack } from "../../app/surroundings/gateway.ts";
import {
  kindIcons,
  kindNames,
  matching,
  sourceOf,
  type VaultEntry,
  type VaultPlace,
} from "../entry/person-vault.ts";
import { Button } from "../kit/Button.tsx";
import { Confirm } from "../kit/Confirm.tsx";
import { Field } from "../kit/Field.tsx";
import { Icon } from "../kit/Icon.tsx";
import { type Point, PopMenu } from "../kit/Menu.tsx";
import { Group, LoadingGroup, Row, when } from "../kit/Settings.tsx";
import { Tabs } from "../kit/Tabs.tsx";
import { Grants } from "./Grants.tsx";
import styles from "./Pages.module.css";
import { Problem } from "./Problem.tsx";
import { Editor } from "./VaultEditor.tsx";

const places = [
  { id: "cloud", label: "云端（Bot 的浏览器）" },
  { id: "mac", label: "这台 Mac" },
] as const;

const notOffered = "云端还不支持这个操作";

/** The logins, cards, addresses and secrets that the Bots may fill in but never read. */
export function Vault() {
  const { host } = useOps();
  const [place, setPlace] = useState<VaultPlace>("cloud");
  const source = useMemo(() => sourceOf(place, host), [place, host]);
  const [entries, setEntries] = useState<VaultEntry[]>();
  const [problem, setProblem] = useState("");
  const [kind, setKind] = useState<VaultKind | "all">("all");
  const [words, setWords] = useState("");
  /** Null once an entry was left. */
  const [editing, setEditing] = useState<{ kind: VaultKind; entry?: VaultEntry } | null>();
  const [menu, setMenu] = useState<Point>();
  const [deleting, setDeleting] = useState<VaultEntry>();

  const newest = useRef(source);
  newest.current = source;
  const load = useCallback(async () => {
    let [listed, wrong]: [VaultEntry[], string] = [[], ""];
    try {
      listed = await source.list();
    } catch (error) {
      const message = messageOf(error);
      wrong = message === notOffered ? "云端还不支持保险库，先在「电脑」页更新一次" : message;
    }
    // The list of the other place may come late.
    if (newest.current !== source) return;
    setEntries(listed);
    setProblem(wrong);
  }, [source]);
  useEffect(() => {
    void load();
    return gatewayBack.subscribe(() => void load());
  }, [load]);

  // With many entries the list comes after the letter that was typed.
  const wanted = useDeferredValue(words);
  const shown = useMemo(() => matching(entries ?? [], kind, wanted), [entries, kind, wanted]);
  const rows = useMemo(
    () =>
      shown.map((entry) => (
        <Row
          key={entry.id}
          title={
            <span className={styles.named}>
              <Icon name={kindIcons[entry.kind]} size={15} />
              {entry.label}
            </span>
          }
          note={[entry.site, entry.hint, entry.usedAt && `上次用 ${when(entry.usedAt)}`]
            .filter(Boolean)
            .join(" · ")}
        >
          <Button size={28} onClick={() => setEditing({ kind: entry.kind, entry })}>
            编辑
          </Button>
          <Button size={28} tone="bare" onClick={() => setDeleting(entry)}>
            删除
          </Button>
        </Row>
      )),
    [shown],
  );

  if (editing) {
    const finish = async () => {
      await load();
      setEditing(null);
    };
    return <Editor {...editing} source={source} onDone={finish} />;
  }

  const choose = (next: VaultPlace) => {
    if (next === place) return;
    setPlace(next);
    setEntries(undefined);
    setKind("all");
  };
  const remove = (entry: VaultEntry) => {
    setDeleting(undefined);
    source.remove(entry.id).then(load, (error) => setProblem(messageOf(error)));
  };

  const tabOf = (id: VaultKind | "all", name: string) => ({
    id,
    label: entries ? `${name} ${matching(entries, id, "").length}` : name,
  });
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
        <Field
          value={words}
          placeholder="搜索保险库"
          aria-label="搜索保险库"
          onChange={({ target }) => setWords(target.value)}
        />
        <Button
          icon="down"
          autoFocus={editing === null}
          aria-haspopup="menu"
          aria-expanded={menu !== undefined}
          onClick={({ currentTarget }) => {
            const { right, bottom } = currentTarget.getBoundingClientRect();
            setMenu(menu ? undefined : { x: right, y: bottom });
          }}
        >
          新项目
        </Button>
      </div>
      {!entries && <LoadingGroup rows={3} />}
      {entries && shown.length === 0 && (
        <Group note={entries.length === 0 && source.empty}>
          <Row
            title={
              problem ||
              (entries.length > 0
                ? "没有符合的项目。"
                : "还没有保存任何内容。通过「新项目」添加登录信息、卡片或联系信息。")
            }
          />
        </Group>
      )}
      {shown.length > 0 && (
        <Group>
          {problem && <Row tone="danger" title={<Problem>{problem}</Problem>} />}
          {rows}
        </Group>
      )}
      {place === "cloud" && <Grants />}
      {menu && (
        <PopMenu
          at={menu}
          align="end"
          label="新项目"
          items={source.kinds.map((one) => ({
            icon: kindIcons[one],
            label: kindNames[one],
            run: () => setEditing({ kind: one }),
          }))}
          onClose={() => setMenu(undefined)}
        />
      )}
      {deleting && (
        <Confirm
          title={`删除「${deleting.label}」？`}
          action="删除"
          danger
          onConfirm={() => remove(deleting)}
          onCancel={() => setDeleting(undefined)}
        >
          删除后找不回来，Bot 也用不了了。
        </Confirm>
      )}
    </>
  );
}
