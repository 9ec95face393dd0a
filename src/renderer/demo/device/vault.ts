/*
 * Keeps the saved entries in memory, each with a masked hint in place of its values. The list is
 * replaced on every change, never altered in place, so it is handed out through a function:
 * whoever holds items() sees later entries too.
 */
import type { VaultItem } from "../../../shared/records.ts";
import type { Desk, Members } from "../desk.ts";

const day = 24 * 3_600_000;
const site = "booking.example";

/** The keychain's entries without their secrets; new ones forget theirs at once. */
export function createVault({ clock }: Desk) {
  const ago = (days: number) => clock.now() - days * day;
  let items: VaultItem[] = [
    { id: "v1", kind: "login", label: "订房网", site, hint: "li•••@mail.example", createdAt: ago(9) },
    { id: "v2", kind: "login", label: "订房网（公司）", site, hint: "of•••@work.example", createdAt: ago(3) },
    { id: "v3", kind: "card", label: "自己的卡", hint: "•••• 4242", createdAt: ago(30) },
    { id: "v4", kind: "address", label: "家", hint: "东京 · 港区", createdAt: ago(40) },
  ];
  const members: Members<"vaultList" | "vaultPut" | "vaultDelete"> = {
    vaultList: () => items,
    vaultPut({ id, kind, label, site, values }) {
      // A username "lisa" leaves "li•••", a card number ending in 4242 leaves "•••• 4242". Other
      // kinds give no hint, and then an edited entry keeps its former one.
      const hint =
        kind === "login" && values.username
          ? `${values.username.slice(0, 2)}•••`
          : kind === "card" && values.number
            ? `•••• ${values.number.slice(-4)}`
            : "";
      const item: VaultItem = {
        id: id ?? crypto.randomUUID(),
        kind,
        label: label || site || "未命名",
        site,
        hint: hint || (items.find((one) => one.id === id)?.hint ?? ""),
        createdAt: clock.now(),
      };
      // An edited entry keeps its place in the list, though createdAt is renewed; one without an
      // id gets a fresh UUID and goes to the front.
      items = id ? items.map((one) => (one.id === id ? item : one)) : [item, ...items];
      return item;
    },
    vaultDelete(id) {
      items = items.filter((one) => one.id !== id);
    },
  };
  return { members, items: () => items };
}
