// Checked by the compiler alone: each of these mistakes must stay one.

import type { Host } from "../src/shared/channels.ts";
import { record } from "../src/shared/read.ts";

export async function mistakes(host: Host, id: string) {
  // @ts-expect-error: no such method
  await host.call("chat.sned", { sessionKey: id });
  // @ts-expect-error: no such parameter
  await host.call("sessions.delete", { key: id, deleteTranscripts: true });
  // @ts-expect-error: no such member of the answer
  record(await host.call("agents.list")).agnets;
  // @ts-expect-error: a value from outside is not yet a text
  record(await host.call("agents.list")).defaultId satisfies string | undefined;
  // @ts-expect-error: no such path
  await host.session("/session/bts");
  // @ts-expect-error: no such member of the body
  await host.session(`/session/pages/${id}/share`, { method: "POST", body: { no: true } });
  // @ts-expect-error: no such event
  host.onEvent(({ event }) => event === "sesion.message");
}
