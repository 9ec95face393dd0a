import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { VaultInput } from "../../shared/records.ts";
import { host } from "../../shared/site.ts";
import type { Sealing } from "../desktop/desktop.ts";
import { openSecrets } from "./secrets.ts";
import { registrable } from "./site.ts";

let folder: string;
let file: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "halvex-secrets-"));
  file = join(folder, "vault-items.json");
});
afterEach(() => rmSync(folder, { recursive: true }));

const sealing: Sealing = {
  seal: (text) => Buffer.from(text).map((byte) => byte ^ 0x5a),
  unseal: (sealed) => String(Buffer.from(sealed).map((byte) => byte ^ 0x5a)),
};

let time = 1000;
const open = (seal: Sealing | null = sealing) => openSecrets(folder, { sealing: seal }, () => time++);

const login = (site: string, username = "lin@mail.example", more: Partial<VaultInput> = {}): VaultInput => ({
  kind: "login",
  label: "",
  site,
  values: { username, password: "hunter2" },
  ...more,
});

test.each([
  ["https://WWW.Shop.example/a?b", "shop.example"],
  ["shop.example:8080/x", "shop.example"],
  ["https://bank.example@thief.example/", "thief.example"],
  ["shop.example.", "shop.example"],
  ["我的 网站", "我的 网站"],
  ["淘宝", "淘宝"],
  ["QQ邮箱", "qq邮箱"],
  ["https://bank.example@淘宝/", "xn--pbt173b"],
  // What looks like a dot is a letter.
  ["bank\ua4f8example", "xn--bankexample-1p62b"],
  ["例子.example", "xn--fsqu00a.example"],
  [" ", ""],
])("the host of %j is %j", (site, name) => expect(host(site)).toBe(name));

test.each([
  ["login.shop.co.uk", "shop.co.uk"],
  ["a.b.example.com", "example.com"],
  ["alice.github.io", "alice.github.io"],
  ["github.io", "github.io"],
  ["192.168.1.10", "192.168.1.10"],
  ["[::1]", "[::1]"],
  ["localhost", "localhost"],
])("somebody registered %s as %s", (name, owner) => expect(registrable(name)).toBe(owner));

test("values are sealed, shown masked, and stay where an edit leaves them empty", () => {
  const secrets = open();
  const first = secrets.vaultPut(login("https://www.shop.example/login"));
  expect(first).toMatchObject({ label: "shop.example", site: "shop.example", hint: "li•••@mail.example" });
  expect(readFileSync(file, "utf8")).not.toContain("hunter2");
  expect(JSON.stringify(secrets.vaultList())).not.toContain("sealed");

  const edit = { ...login("shop.example", "lin"), id: first.id, label: " 小店 " };
  const changed = secrets.vaultPut({ ...edit, values: { username: "lin", password: "" } });
  expect(changed).toMatchObject({ id: first.id, label: "小店", hint: "••••", createdAt: first.createdAt });
  const card = { kind: "card", label: "卡", values: { number: "4242-4242 4242-1881" } } as const;
  expect(secrets.vaultPut({ ...card, id: "gone" })).toMatchObject({ hint: "•••• 1881" });
  expect(open().reveal(first.id)?.values).toEqual({ username: "lin", password: "hunter2" });
  expect(secrets.vaultList().map(({ label }) => label)).toEqual(["小店", "卡"]);
  secrets.vaultDelete(first.id);
  expect(secrets.reveal(first.id)).toBeNull();
});

test("what can't be stored is refused in words, and nothing is written", () => {
  const secrets = open();
  const refused = (input: VaultInput, words: string) => expect(() => secrets.vaultPut(input)).toThrow(words);
  refused({ kind: "login", label: "", values: { username: "a" } }, "密码要填");
  refused({ kind: "card", label: "", values: {} }, "卡号要填");
  refused(
    { kind: "secret", label: "", values: { value: "x".repeat(2001) } },
    "内容太长了，每一项最多 2000 个字",
  );
  refused({ kind: "__proto__" as never, label: "", values: {} }, "保险库里没有这种东西");
  expect(() => open(null).vaultPut(login("a.example"))).toThrow("这台电脑的钥匙串用不了，保险库存不进去");
  const refusing = { ...sealing, seal: () => expect.fail("Error while encrypting") };
  expect(() => open(refusing).vaultPut(login("a.example"))).toThrow("这台电脑的钥匙串用不了，保险库存不进去");
  expect(readdirSync(folder)).toEqual([]);

  const { id } = secrets.vaultPut(login("a.example"));
  const [one] = JSON.parse(readFileSync(file, "utf8"));
  writeFileSync(file, JSON.stringify([one, ...Array(499).fill({ kind: "passkey", of: "a later version" })]));
  refused(login("b.example"), "保险库满了");
  secrets.vaultPut({ ...login("c.example"), id });
  expect(JSON.parse(readFileSync(file, "utf8"))).toHaveLength(500);
});

test("a page is offered its own logins first, its site's next, and never a stranger's", () => {
  const secrets = open();
  const sites = ["alice.github.io", "shop.example", "pay.shop.example", "10.0.0.1"];
  for (const site of [...sites, "bank.example@evil.example:99999"])
    secrets.vaultPut(login(site, `me@${site}`));
  secrets.vaultPut(login("", "nowhere"));
  secrets.vaultPut({ kind: "address", label: "家", values: { city: "东京", line1: "中野区" } });
  const labels = (...asked: Parameters<typeof secrets.candidates>) =>
    secrets.candidates(...asked).map(({ label }) => label);
  expect(labels("https://shop.example/cart")).toEqual(["shop.example", "pay.shop.example", "家"]);
  expect(labels("shop.example", "login", "PAY")).toEqual(["pay.shop.example"]);
  expect(labels("shop.example", "login", "nothing like it")).toHaveLength(2);
  expect(labels("mallory.github.io", "login")).toEqual([]);
  expect(labels("11.0.0.1", "login")).toEqual([]);
  expect(labels("evil.example", "login")).toEqual([]);
  expect(labels("")).toEqual(["家", "未命名"]);
});

test("an entry that the key store doesn't open is told of in words, and doesn't count as used", () => {
  const { id } = open().vaultPut(login("a.example"));
  const elsewhere = open({ ...sealing, unseal: () => expect.fail("Error while decrypting") });
  expect(() => elsewhere.reveal(id)).toThrow("钥匙串打不开这一条");
  expect(() => elsewhere.vaultPut({ ...login("a.example"), id })).toThrow("钥匙串打不开这一条");
  expect(elsewhere.vaultList()).toEqual([expect.not.objectContaining({ usedAt: expect.anything() })]);
});

test("a damaged vault is set aside and told of, never overwritten", () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  writeFileSync(file, '[{"id": "1"');
  for (const _ of ["now", "at the next look"]) expect(() => open().vaultList()).toThrow("原来的文件还留着");
  open().vaultPut(login("a.example"));
  expect(open().vaultList()).toHaveLength(1);
  expect(readdirSync(folder).filter((name) => name.includes("unreadable"))).toHaveLength(1);
});
