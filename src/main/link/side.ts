/*
 * Opens a gateway client of its own and hands it out through a promise that resolves at the
 * greeting. Failed options, a pause in reconnecting, the time limit or close() reject it before
 * that. After a later loss the promise stays resolved, so holders must look at closed too.
 */
import { GatewayClient, type GatewayPlatform } from "../../gateway/client.ts";
import type { ConnectOptions } from "../../gateway/connect.ts";

const patience = 20_000;

/** A second connection, for requests beside the windows' own. One that failed or was lost is of no more use. */
export class SideConnection {
  readonly ready: Promise<GatewayClient>;
  closed = false;
  #client: GatewayClient | null = null;
  #fail: (error: Error) => void = () => {};

  constructor(options: Promise<ConnectOptions>, platform: GatewayPlatform) {
    const cancel = platform.clock.after(patience, () => this.close("审批通道连接超时"));
    this.ready = new Promise((done, fail) => {
      this.#fail = fail;
      options.then((ready) => {
        if (this.closed) return;
        let greeted = false;
        const client = new GatewayClient(
          {
            ...ready,
            onHelloOk() {
              cancel();
              greeted = true;
              done(client);
            },
            // A close before the greeting ends nothing: the client may still get through until the
            // time runs out.
            onClose: () => greeted && this.close(),
            onReconnectPaused: ({ reason }) => this.close(reason || "审批通道被拒绝了"),
          },
          platform,
        );
        this.#client = client;
        client.start();
      }, fail);
    });
    // This also handles a rejection that nobody awaits, which Node would otherwise report as
    // unhandled.
    this.ready.catch(() => {
      cancel();
      this.close();
    });
  }

  close(reason = "还没连上网关"): void {
    this.closed = true;
    this.#client?.stop();
    this.#fail(new Error(reason));
  }
}
