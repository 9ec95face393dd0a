import { useState } from "react";
import {
  addWithToken,
  holdsPassword,
  passwordElsewhere,
  serverId,
  writeServer,
} from "../../../src/renderer/app/servers.ts";
import { useActing } from "../../../src/renderer/ui/kit/acting.ts";
import { Button } from "../../../src/renderer/ui/kit/Button.tsx";
import { Field } from "../../../src/renderer/ui/kit/Field.tsx";
import { secureAddress, webAddress } from "../../../src/shared/read.ts";
import { useOps } from "../../store/store.ts";
import { Problem } from "../kit/Problem.tsx";
import styles from "./Apps.module.css";

const fields = [
  { key: "name", label: "名字", placeholder: "比如 linear" },
  { key: "url", label: "地址", placeholder: "https://…/mcp" },
  { key: "token", label: "Bearer 令牌（选填）", placeholder: "" },
] as const;

/** Adds a server of the person's own for all Bots. */
export function Custom({ onDone }: { onDone(): void }) {
  const store = useOps();
  const [typed, setTyped] = useState({ name: "", url: "", token: "" });
  const { busy, problem, act } = useActing();
  const url = typed.url.trim();
  const token = typed.token.trim();
  const id = serverId(typed.name);
  const telling = holdsPassword(url);
  const lacking = (telling && passwordElsewhere) || (typed.name.trim() && !id && "名字里要有英文或数字。");

  const add = async () => {
    // Anybody on the way could read the token.
    if (token && !secureAddress(url, url.length)) throw new Error("带令牌的服务器要用 https 地址");
    if (token) await addWithToken(store, { name: typed.name, url, token });
    else await writeServer(store, { id, url });
  };
  return (
    <>
      <header className={styles.hero}>
        <h1>添加 MCP 服务器</h1>
        <p>填上地址，所有 Bot 都能用它的工具。要密钥的话，密钥存在云电脑的密钥里，不写进配置。</p>
      </header>
      {fields.map(({ key, label, placeholder }) => (
        <label key={key} className={styles.field}>
          {label}
          <Field
            type={key === "token" ? "password" : "text"}
            autoComplete={key === "token" ? "new-password" : "off"}
            autoCapitalize="none"
            placeholder={placeholder}
            value={typed[key]}
            data-unsaved={typed[key].trim() ? "" : undefined}
            onChange={({ target }) => setTyped({ ...typed, [key]: target.value })}
          />
        </label>
      ))}
      <Problem text={problem || lacking || ""} />
      <div className={styles.buttons}>
        <Button
          size={36}
          tone="main"
          disabled={busy !== "" || !id || telling || !webAddress(url, url.length)}
          onClick={() => void act("add", add, onDone)}
        >
          {busy ? "正在添加…" : "添加"}
        </Button>
      </div>
    </>
  );
}
