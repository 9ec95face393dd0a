import { expect, test } from "vitest";
import type { BuyCard } from "../../app/model/cards.ts";
import type { Locks } from "../../app/surroundings/locks.ts";
import { allowPurchase, type Cloud, refusePurchase } from "./cloud.ts";

const card = { item: "雨衣", maxTotal: 1000 } as BuyCard;

/** A cloud service in which these purchases of the item are allowed. */
function cloudWith(...ids: string[]) {
  const asked: string[] = [];
  const grant = (id: string) => ({ ...card, id, cardLabel: "工作卡", status: "active" });
  const session = async (path: string, { method = "GET" }: { method?: string } = {}) => {
    if (method === "GET") return { grants: ids.map(grant) };
    asked.push(`${method} ${path}`);
    if (method === "POST") ids.push("new");
    else ids = ids.filter((id) => !path.endsWith(`/${id}`));
    return { ok: true, grant: grant("new") };
  };
  return { asked, cloud: { session } as unknown as Cloud };
}

test("a press of which nobody heard the answer allows no second purchase, and a no takes it back", async () => {
  const { cloud, asked } = cloudWith("before", "unheard");
  const means = { bot: "main", card: "c1" };
  expect(await allowPurchase(cloud, card, means, ["before"])).toMatchObject({ id: "unheard" });
  expect(asked).toEqual([]);
  await refusePurchase(cloud, card);
  expect(asked.splice(0)).toEqual(["before", "unheard"].map((id) => `DELETE /session/vault/grants/${id}`));
  expect(await allowPurchase(cloud, card, means, ["before", "unheard"])).toMatchObject({ id: "new" });
});

test("what another device has allowed for the same thing ends, for that is bought once", async () => {
  const { cloud, asked } = cloudWith("elsewhere");
  expect(await allowPurchase(cloud, card, { bot: "main", card: "c1" }, ["elsewhere"])).toMatchObject({
    id: "new",
  });
  expect(asked).toEqual(["DELETE /session/vault/grants/elsewhere", "POST /session/vault/grants"]);
});

test("a card that is pressed in two windows allows one purchase", async () => {
  const { cloud, asked } = cloudWith();
  let last: Promise<unknown> = Promise.resolve();
  const locks: Locks = {
    request(_, run) {
      last = last.then(run);
      return last;
    },
  };
  const press = () => allowPurchase(cloud, card, { bot: "main", card: "c1" }, [], locks);
  expect(await Promise.all([press(), press()])).toMatchObject([{ id: "new" }, { id: "new" }]);
  expect(asked).toEqual(["POST /session/vault/grants"]);
});
