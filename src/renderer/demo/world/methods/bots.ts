import type { Methods, Realm } from "../realm.ts";

export function botMethods(realm: Realm): Methods {
  return {
    "agents.list": () => ({
      defaultId: "main",
      agents: realm.bots.map(({ id, name, avatar, members }) => ({
        id,
        identity: { name, avatar },
        ...(members && { members }),
      })),
    }),
  };
}
