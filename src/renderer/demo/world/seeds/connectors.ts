/**
 * Holds the apps that can be connected and two connections that already exist. A connection points
 * to its catalog entry through `app`, so both GitHub connections share the entry `github` while
 * having ids of their own. An entry is either signed in to, with `kind` "oauth" and no fields, or
 * set up by pasting the values that `fields` asks for. Small helpers build the scopes and the
 * token field.
 */
interface CatalogEntry {
  id: string;
  name: string;
  summary: string;
  category: string;
  kind?: "oauth";
  via?: string;
  /**
   * Id of the entry that this one stands in for: `github-token` names `github`, and
   * `cloudflare-token` names `cloudflare`. Renaming an entry means changing it here too.
   */
  alternateOf?: string;
  scopes: { id: string; text: string }[];
  fields: { key: string; label: string; secret: boolean; required: boolean }[];
  createUrl: string;
  /**
   * Independent of `kind`: Vercel and Slack take a pasted token and still have true here.
   */
  revocable: boolean;
}

export interface Connection {
  id: string;
  app: string;
  /**
   * Tells apart several connections to one app: the seeds have slots 1 and 2 for `github`.
   */
  slot: number;
  name: string;
  state: "connected" | "error";
  /** What is wrong with it. */
  reason?: string;
  account: string;
  label?: string;
  kind?: "oauth";
  /** Of a server of the person's own. */
  url?: string;
  checkedAt: number;
}

/**
 * Ids come from the position, so two texts get "a" and "b". There are letters for four; from the
 * fifth on the id would be empty and no longer unique, so extend the string before passing more.
 */
const scopes = (...texts: string[]) => texts.map((text, place) => ({ id: "abcd"[place] ?? "", text }));

const token = (label: string) => ({ key: "token", label, secret: true, required: true });

const tools = "开发者工具";

export const catalog: CatalogEntry[] = [
  {
    id: "github",
    name: "GitHub",
    summary: "看通知和拉取请求，读写你选中的仓库",
    category: tools,
    kind: "oauth",
    via: "Halvex 的 GitHub App 和 GitHub 的 MCP 服务器",
    scopes: scopes("选择要共享的仓库", "读写代码和拉取请求", "读写议题", "看通知"),
    fields: [],
    createUrl: "https://github.com/settings/installations",
    revocable: true,
  },
  {
    id: "github-token",
    name: "GitHub（令牌）",
    summary: "用你自己建的令牌读写仓库",
    category: tools,
    alternateOf: "github",
    scopes: scopes("只勾要用到的仓库", "内容和拉取请求选「读写」"),
    fields: [token("细粒度访问令牌")],
    createUrl: "https://github.com/settings/personal-access-tokens/new",
    revocable: false,
  },
  {
    id: "cloudflare",
    name: "Cloudflare",
    summary: "看站点的流量和错误，改 DNS 记录",
    category: tools,
    kind: "oauth",
    via: "Cloudflare 的 MCP 服务器",
    scopes: scopes("选择账号", "看站点和流量", "改 DNS 记录", "看 Workers 日志"),
    fields: [],
    createUrl: "https://dash.cloudflare.com/profile/access-management/authorization",
    revocable: true,
  },
  {
    id: "cloudflare-token",
    name: "Cloudflare（令牌）",
    summary: "用你自己建的令牌管理站点",
    category: tools,
    alternateOf: "cloudflare",
    scopes: scopes("用「编辑区域 DNS」模板，只选要管的域名"),
    fields: [
      token("API 令牌"),
      { key: "accountId", label: "账号 ID（选填）", secret: false, required: false },
    ],
    createUrl: "https://dash.cloudflare.com/profile/api-tokens",
    revocable: false,
  },
  {
    id: "vercel",
    name: "Vercel",
    summary: "看部署有没有成功，读构建日志",
    category: tools,
    scopes: scopes("范围选你的团队，有效期选一年"),
    fields: [token("访问令牌")],
    createUrl: "https://vercel.com/account/tokens",
    revocable: true,
  },
  {
    id: "notion",
    name: "Notion",
    summary: "查找和更新你共享的页面",
    category: "效率",
    scopes: scopes("建好以后，在要用的页面里把它加进「连接」"),
    fields: [token("内部集成密钥")],
    createUrl: "https://www.notion.so/profile/integrations",
    revocable: false,
  },
  {
    id: "airtable",
    name: "Airtable",
    summary: "读写表格里的记录",
    category: "效率",
    scopes: scopes("勾上记录的读和写，选要用的表格"),
    fields: [token("个人访问令牌")],
    createUrl: "https://airtable.com/create/tokens",
    revocable: false,
  },
  {
    id: "slack",
    name: "Slack",
    summary: "看频道里的消息，替你发消息",
    category: "通信",
    scopes: scopes("把应用装进工作区，再邀请它进频道"),
    fields: [token("Bot User OAuth Token")],
    createUrl: "https://api.slack.com/apps",
    revocable: true,
  },
  {
    id: "resend",
    name: "Resend",
    summary: "用你的域名发邮件",
    category: "通信",
    scopes: scopes("权限选「只能发送」"),
    fields: [token("API Key")],
    createUrl: "https://resend.com/api-keys",
    revocable: false,
  },
];

/**
 * Shared by both connections, which add their own id, slot and account. Without `as const`,
 * `state` and `kind` would widen to string and the spread would no longer fit `Connection`.
 */
const github = { app: "github", name: "GitHub", state: "connected", kind: "oauth", checkedAt: 1 } as const;

/** Checked long ago, so that signing in again shows as a newer check. */
export const connected: Connection[] = [
  { ...github, id: "github", slot: 1, account: "linxia（共享了选中的仓库）" },
  { ...github, id: "github-2", slot: 2, account: "linxia-work", label: "工作" },
];
