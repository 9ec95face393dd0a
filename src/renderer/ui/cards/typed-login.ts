import { useEffect, useRef } from "react";
import type { Approval, Decision } from "../../../shared/records.ts";
import { useActing } from "../kit/acting.ts";
import { usePage } from "../kit/page.ts";
import type { Words } from "../kit/words.ts";

/** What the person types into a card that asks for a login. */
export type Login = NonNullable<Decision["values"]>;

export interface LateLogin {
  told?: string;
  save?(): Promise<void>;
}

export const noLogin: Login = { label: "", username: "", password: "" };

/** After its time, a login that the person has begun to type can still be kept by themselves; an empty form goes. */
export function useLateLogin(
  { lapsed, form }: Approval,
  [login, setLogin]: Words<Login>,
  leave: () => void,
): LateLogin {
  const { host } = usePage();
  const { problem, note, act, tell } = useActing();
  const now = useRef({ login, leave });
  now.current = { login, leave };
  useEffect(() => {
    const { login, leave } = now.current;
    if (lapsed && !Object.values(login).some(Boolean)) leave();
  }, [lapsed]);
  if (!lapsed || !form) return {};
  return {
    told: problem || note || "Bot 已经不等了，你照样可以存",
    save() {
      const { label, ...values } = login;
      const put = async () => {
        await host.vaultPut({ kind: "login", label: label || form.site, site: form.site, values });
        setLogin(noLogin);
      };
      return act("save", put, () => tell("已经存进保险库"), "没存成");
    },
  };
}
