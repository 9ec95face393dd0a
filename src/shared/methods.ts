import type { BotMethods } from "./methods/bots.ts";
import type { ChatMethods } from "./methods/chats.ts";
import type { FileMethods } from "./methods/files.ts";
import type { PermissionMethods } from "./methods/permissions.ts";
import type { SettingsMethods } from "./methods/settings.ts";
import type { OnceOnly } from "./once.ts";
import type { Fields, Outside } from "./read.ts";

/** Every method that the application asks of the gateway: its parameters, and what it should answer. */
interface GatewayMethods extends ChatMethods, BotMethods, FileMethods, PermissionMethods, SettingsMethods {}

export type Method = keyof GatewayMethods;

/** None for a method that takes none. */
export type Params<M extends Method> = Parameters<GatewayMethods[M]>;

/** As it arrives: its members' names are known, its values are still to be read. */
export type Answer<M extends Method> = Outside<ReturnType<GatewayMethods[M]>>;

/** What an ordinary call may name. */
export type Askable = Exclude<Method, OnceOnly>;

export type CallGateway<Allowed extends Method = Askable> = <M extends Allowed>(
  method: M,
  ...params: Params<M>
) => Promise<Answer<M>>;

type Answered<R> = undefined extends R ? unknown : R | Promise<R>;

/** The other side of the table: what answers the methods, and trusts their parameters no more than an answer is. */
export type GatewayHandlers<Rest extends unknown[] = []> = {
  [M in Method]: (
    params: Fields<NonNullable<Params<M>[0]>>,
    ...rest: Rest
  ) => Answered<ReturnType<GatewayMethods[M]>>;
};
