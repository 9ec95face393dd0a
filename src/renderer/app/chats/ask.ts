import type { Host } from "../../../shared/channels.ts";
import type { Answer, Askable, Params } from "../../../shared/methods.ts";

/** Calls a gateway method whose failure counts as no answer. */
export async function ask<M extends Askable>(
  { host }: { host: Pick<Host, "call"> },
  method: M,
  ...params: Params<M>
): Promise<Answer<M> | undefined> {
  try {
    return await host.call(method, ...params);
  } catch {
    return undefined;
  }
}
