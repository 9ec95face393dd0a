import { useState } from "react";
import { useRemote } from "../../../src/renderer/app/surroundings/remote.ts";
import { NewVaultEntry } from "../../../src/renderer/ui/entry/NewVaultEntry.tsx";
import { fields, flawOf, kindNames, matching } from "../../../src/renderer/ui/entry/person-vault.ts";
import { useActing } from "../../../src/renderer/ui/kit/acting.ts";
import { Button } from "../../../src/renderer/ui/kit/Button.tsx";
import { Confirm } from "../../../src/renderer/ui/kit/Confirm.tsx";
import { Field } from "../../../src/renderer/ui/kit/Field.tsx";
import { Icon } from "../../../src/renderer/ui/kit/Icon.tsx";
import type { VaultItem, VaultKind } from "../../../src/shared/records.ts";
import { useOps } from "../../store/store.ts";
import { Problem } from "../kit/Problem.tsx";
import styles from "./Settings.module.css";
import { VaultItems } from "./VaultItems.tsx";

const kinds = Object.keys(kindNames) as VaultKind[];

export interface Editing {
  kind: VaultKind;
  item?: VaultItem;
}

/** What Bots may fill in for the person. */
export function Vault() {
  const { host } = useOps();
  const { data: items, error, reload } = useRemote("vault", () => host.vaultList(), { persist: false });
  const [kind, setKind] = useState<VaultKind | "all">("all");
  const [words, setWords] = useState("");
  const [editing, edit] = useState<Editing>();
  const [removing, remove] = useState<VaultItem>();
  const { busy, problem, act } = useActing();

  if (editing) {
    const done = () => {
      edit(undefined);
      void reload();
    };
    return <Editor {...editing} onDone={done} />;
  }
  const all = items ?? [];
  const shown = matching(all, kind, words) as VaultItem[];
  return (
    <>
      <div className={styles.chips} role="toolbar" aria-label="种类">
        {(["all", ...kinds] as const).map((one) => (
          <button key={one} type="button" aria-pressed={one === kind} onClick={() => setKind(one)}>
            {one === "all" ? "全部" : kindNames[one]}{" "}
            {one === "all" ? all.length : all.filter((item) => item.kind === one).length}
          </button>
        ))}
      </div>
      <Field
        className={styles.wide}
        placeholder="搜索"
        aria-label="搜索"
        value={words}
        onChange={({ target }) => setWords(target.value)}
      />
      <div className={styles.buttons}>
        <NewVaultEntry icon="plus" size={36} kinds={kinds} onChoose={(chosen) => edit({ kind: chosen })} />
      </div>
      <Problem text={problem || error} />
      {!items && !error && <p className={styles.wait}>正在读取…</p>}
      {items && shown.length === 0 && (
        <div className={styles.wait}>
          <Icon name="key" size={22} />
          <p>{items.length > 0 ? "没有符合的项目" : "这里放 Bot 能替你填的登录信息、卡片和地址。"}</p>
          <small>值只存在这台电脑的钥匙串里，不经过云端。Bot 填表时只拿到「填好了」，看不到内容。</small>
        </div>
      )}
      {shown.length > 0 && <VaultItems items={shown} onEdit={edit} onRemove={remove} />}
      {removing && (
        <Confirm
          title={`删除「${removing.label}」？`}
          action="删除"
          back="算了"
          danger
          busy={busy !== ""}
          onCancel={() => remove(undefined)}
          onConfirm={() => {
            const work = () => host.vaultDelete(removing.id).then(reload);
            void act("remove", work, () => remove(undefined), "没删掉");
          }}
        >
          删了就找不回来，Bot 也用不了了。
          <Problem text={problem} />
        </Confirm>
      )}
    </>
  );
}

function Editor({ kind, item, onDone }: Editing & { onDone(): void }) {
  const { host } = useOps();
  const [label, setLabel] = useState(item?.label ?? "");
  const [site, setSite] = useState(item?.site ?? "");
  const [values, setValues] = useState<Readonly<Record<string, string>>>({});
  const { busy, problem, act } = useActing();
  const typed = Object.fromEntries(Object.entries(values).filter(([, value]) => value !== ""));
  const save = async () => {
    const input = { ...(item && { id: item.id }), kind, label, ...(site && { site }), values: typed };
    const flaw = flawOf(input);
    if (flaw) throw new Error(flaw);
    await host.vaultPut(input);
  };
  return (
    <>
      <b>{item ? `改「${item.label}」` : `新的${kindNames[kind]}`}</b>
      <p className={styles.note}>
        {item
          ? "空着的格子保持原来的值。保存的内容只在这台电脑的钥匙串里，Bot 看不到。"
          : "保存的内容只在这台电脑的钥匙串里，Bot 看不到；它要用时会先问你，还要过 Touch ID。"}
      </p>
      <label className={styles.field}>
        名字
        <Field
          className={styles.wide}
          placeholder="比如 订票网站"
          value={label}
          onChange={({ target }) => setLabel(target.value)}
        />
      </label>
      {(kind === "login" || kind === "secret") && (
        <label className={styles.field}>
          网站
          <Field
            className={styles.wide}
            placeholder="example.com"
            value={site}
            onChange={({ target }) => setSite(target.value)}
          />
        </label>
      )}
      {fields[kind].map((field) => (
        <label key={field.key} className={styles.field}>
          {field.label}
          <Field
            className={styles.wide}
            type={field.secret ? "password" : "text"}
            autoComplete={field.secret ? "new-password" : "off"}
            placeholder={item ? "不改就空着" : field.placeholder}
            value={values[field.key] ?? ""}
            onChange={({ target }) => setValues({ ...values, [field.key]: target.value })}
          />
        </label>
      ))}
      <Problem text={problem} />
      <div className={styles.buttons}>
        <Button size={36} onClick={onDone}>
          取消
        </Button>
        <Button size={36} tone="main" disabled={busy !== ""} onClick={() => void act("save", save, onDone)}>
          保存
        </Button>
      </div>
    </>
  );
}
