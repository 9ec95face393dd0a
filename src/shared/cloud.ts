import type { AccountPaths } from "./cloud/account.ts";
import type { AppPaths } from "./cloud/apps.ts";
import type { BotPaths } from "./cloud/bots.ts";
import type { VaultPaths } from "./cloud/vault.ts";
import type { OnceOnly } from "./once.ts";
import type { Outside } from "./read.ts";

/** Every path that the application asks of the cloud service: its body, and what it should answer. */
interface CloudPaths extends AccountPaths, BotPaths, AppPaths, VaultPaths {}

export type Route = keyof CloudPaths;
type Verb = Route extends `${infer V} ${string}` ? V : never;

/** An address as it is asked for, with any text where the table says ":id". */
type PathText<Path extends string> = Path extends `${infer Before}:id${infer After}`
  ? `${Before}${string}${After}`
  : Path;

type PathOf<V extends Verb, Allowed extends Route> = {
  [R in Allowed]: R extends `${V} ${infer P}` ? PathText<P> : never;
}[Allowed];

/** One route may look like part of another's: the address must be the route's own. */
type RouteOf<V extends Verb, Address extends string> = Address extends unknown
  ? {
      [R in Route]: R extends `${V} ${infer P}`
        ? [Address, PathText<P>] extends [PathText<P>, Address]
          ? R
          : never
        : never;
    }[Route]
  : never;

type Init<R extends Route> = [R] extends [never]
  ? never
  : Parameters<CloudPaths[R]> extends [infer Body]
    ? { body: Body }
    : { body?: undefined };

/** As it arrives: its members' names are known, its values are still to be read. */
type CloudAnswer<R extends Route> = Outside<ReturnType<CloudPaths[R]>>;

export interface AskCloud<Allowed extends Route = Exclude<Route, OnceOnly>> {
  <A extends PathOf<"GET", Allowed>>(path: A): Promise<CloudAnswer<RouteOf<"GET", A>>>;
  <V extends Verb, A extends PathOf<V, Allowed>>(
    path: A,
    init: { method: V } & Init<RouteOf<V, A>>,
  ): Promise<CloudAnswer<RouteOf<V, A>>>;
}
