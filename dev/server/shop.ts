/** The practice browser's home: a shop that one signs in to, with a list of orders and a form. */
export const shop = "https://shop.example";

const style = `body{margin:0;font:15px system-ui,sans-serif;background:#f4f5f7;color:#222}
header{display:flex;gap:20px;padding:20px 40px;background:#fff;font-size:16px}main{max-width:720px;padding:24px 40px}
a{color:#2457c5}form{display:grid;gap:14px;max-width:360px}label{display:grid;gap:4px}
input,select,button{font:inherit;padding:9px 12px;border:1px solid #c9ccd3;border-radius:8px;background:#fff}
button{background:#222;color:#fff}td{padding:10px 24px 10px 0}`;

const page = (title: string, body: string) => `<!doctype html><html lang="zh-CN"><meta charset="utf-8">
<title>${title} · 示例商店</title><style>${style}</style>
<header><a href="/orders">订单</a><a href="/return">退货</a><a href="/login">登录</a></header>
<main><h1>${title}</h1>${body}</main>`;

/**
 * The index drives each value: row 0 is #A1042 at ¥3200 and 待发货, row 1 is #A1043 at ¥3610 and 已发货.
 * 待发货 comes where the index divides by three, so at rows 0 and 3.
 */
const rows = ["东京", "大阪", "名古屋", "福冈", "东京", "大阪"]
  .map(
    (city, row) =>
      `<tr><td>#A${1042 + row}<td>${city}<td>¥${3200 + 410 * row}<td>${row % 3 ? "已发货" : "待发货"}`,
  )
  .join("");

/**
 * Built once at load. The forms name no method, so the browser sends a GET: signing in leads to
 * /orders with the mail in the query. The password field has no name and is therefore left out.
 */
const pages: Record<string, string> = {
  "/": page("订单", `<p>先<a href="/login">登录</a>，再看订单。</p>`),
  "/login": page(
    "登录",
    `<form action="/orders"><label>邮箱<input type="email" name="mail" autocomplete="off"></label>
<label>密码<input type="password" id="password"></label><button>登录</button></form>`,
  ),
  "/orders": page(
    "订单",
    `<input type="search" aria-label="搜索订单" placeholder="搜索订单"><table>${rows}</table>`,
  ),
  "/return": page(
    "退货",
    `<form action="/done"><label>订单号<input name="order"></label><label>原因<select name="why">
<option>尺码不对<option>不喜欢<option>坏了</select></label><label>说明<input name="note"></label><button>提交</button></form>`,
  ),
  "/done": page("退货", "<p>收到了，三天内退款。</p>"),
};

/**
 * Looks at the path alone, so /orders?mail=… still finds the orders. An unknown path gives
 * undefined, and an address that isn't absolute throws.
 */
export const shopPage = (address: string): string | undefined => pages[new URL(address).pathname];
