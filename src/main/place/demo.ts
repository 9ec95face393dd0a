/*
 * Puts the gateway on this computer when it is missing or outdated, with a relay credential read
 * from a file on disk instead of one issued by the cloud service, and then connects the link to
 * it.
 */
import { readFile } from "node:fs/promises";
import { cloudService } from "../../shared/defaults.ts";
import type { Link } from "../link/link.ts";
import { messageOf } from "../net/error-texts.ts";
import type { LocalGateway } from "./local-gateway.ts";

/** The demo build brings its own gateway, whose credential for the relay was laid down beside it. */
export async function startDemo(host: LocalGateway, link: Link): Promise<void> {
  try {
    // Names no account, so install hands no state over to another one.
    if (!host.installed || (await host.outdated()))
      await host.install(
        async () => ({
          credential: await readFile(host.credential, "utf8").then(
            (text) => text.trim(),
            () => Promise.reject(new Error("缺少本机凭据 relay.credential")),
          ),
          relay: `${cloudService}/relay`,
        }),
        (step) => console.log("[demo host]", step),
      );
    // Must wait for the install, which returns once the gateway answers.
    await (link.place === "local" ? link.start() : link.usePlace("local"));
  } catch (error) {
    link.fail(`演示版的本机网关没装好：${messageOf(error)}`);
  }
}
