import { cloudService } from "../../src/shared/defaults.ts";
import { guarded } from "../../src/shared/origins.ts";
import { record, string } from "../../src/shared/read.ts";
import type { SignIn } from "../../src/shared/records.ts";
import { cloudOrigin } from "../../src/shared/setup.ts";
import { sha256, toBase64Url } from "./base64.ts";
import { parsed } from "./cloud.ts";
import type { Edges } from "./edges.ts";
import type { DeviceFacts } from "./gateway.ts";
import type { RecordKeeper } from "./record.ts";

export interface SignInTools {
  keeper: RecordKeeper;
  edges: Edges;
  facts(): Promise<DeviceFacts>;
  /** Shows a page in the system's browser; answers the address at which its sheet ends, where there is one. */
  browse(url: string): Promise<string | undefined>;
  closeBrowse?(): void;
  /** Signs in with the system's own account, for an identity token. */
  apple?(hashedNonce: string): Promise<string>;
  /** Takes the address or the code that a sign-in ends with. */
  arrive(link: string): void;
}

/** The six digits that the sign-in page shows too. */
export async function matchCode(challenge: string): Promise<string> {
  const bytes = await sha256(challenge);
  const number = new DataView(bytes.buffer).getUint32(0) % 1_000_000;
  return String(number).padStart(6, "0").replace(/^.../, "$& ");
}

async function reply(answer: Response): Promise<Record<string, unknown>> {
  const body = parsed(await answer.text().catch(() => ""));
  if (!answer.ok || !body) throw new Error(string(record(body).reason) || `云电脑回了 ${answer.status}`);
  return record(body);
}

/** The ways in that begin with an account: in the browser, or the system's own. */
export function createSignIn(tools: SignInTools) {
  const { keeper, edges, facts } = tools;
  let pending: string | undefined;

  function known(): string | null {
    const origin = cloudOrigin(keeper.read().cloud) ?? cloudOrigin(cloudService);
    return origin && edges.leading(origin);
  }

  const show = (url: string) =>
    tools.browse(url).then(
      (end) => end && tools.arrive(end),
      () => {
        // The person closed the sheet.
      },
    );

  async function queryOf(challenge: string): Promise<URLSearchParams> {
    const { device, system } = await facts();
    return new URLSearchParams({ from: "app", challenge, device, platform: system });
  }

  return {
    /** Null when nobody has said yet where the cloud service is. */
    async begin(address?: string, via?: string): Promise<SignIn | null> {
      const cloud = address ? cloudOrigin(address) : known();
      if (address && !cloud) throw new Error("这不像云电脑的地址");
      if (!cloud) return null;
      if (address) keeper.write((record) => ({ ...record, cloud }));
      const challenge = toBase64Url(crypto.getRandomValues(new Uint8Array(24)));
      pending = challenge;
      const start = via === "google" || via === "apple" ? `/connect/${via}/start` : "/connect";
      const path = `${start}?${await queryOf(challenge)}`;
      void show((await edges.to(cloud)) + path);
      return { url: cloud + path, code: await matchCode(challenge) };
    },

    async reopen(): Promise<void> {
      const cloud = known();
      if (cloud && pending) void show(`${await edges.to(cloud)}/connect?${await queryOf(pending)}`);
    },

    cancel(): void {
      pending = undefined;
      tools.closeBrowse?.();
    },

    /** Whether an answer belongs to the sign-in that was begun here; each does so once. */
    matches(challenge: string): boolean {
      if (challenge !== pending) return false;
      pending = undefined;
      return true;
    },

    /** Answers the code with which to join. */
    async apple(): Promise<string> {
      const cloud = known();
      if (!cloud) throw new Error("先点「连接」，输入你的云电脑地址");
      if (!guarded(new URL(cloud))) throw new Error("这个地址没有加密，不能用来登录");
      const path = `${cloud}/connect/apple/native`;
      const { state, nonce } = await reply(await edges.fetch(`${path}/start`, { method: "POST" }));
      if (!string(state) || !string(nonce)) throw new Error("云电脑没给出登录凭据");
      const identityToken = await tools.apple!(toBase64Url(await sha256(string(nonce))));
      const { code } = await reply(
        await edges.fetch(path, {
          method: "POST",
          headers: { "content-type": "application/json" },
          body: JSON.stringify({ state, identityToken }),
        }),
      );
      if (!string(code)) throw new Error("云电脑没给出连接码");
      return string(code);
    },
  };
}
