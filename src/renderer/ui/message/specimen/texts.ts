/** Answers as Bots write them. */
export const texts = {
  prose: `可以，周三出发最合适：机票比周五便宜三成，酒店也还有带景观的房间。

我先替你占了 **14:20** 从上海飞东京的那一班，价格保留到今晚 24:00。要是你想早点到，早上 8:05 也有位子，贵 320 元。你看哪一班？`,

  emphasis: `**注意：**这份合同的付款条件和上一版不一样。原来是“验收后 30 天”，现在写的是**“开票后 15 天”**，而且多了一条违约金（每天 *0.05%*）。

其余条款没变；~~第 7 条的保密期~~已经按你的意见删掉了。改动都在 \`合同_v3_对比.docx\` 里标了出来，详见 https://docs.example.com/contracts/review/v3，看完告诉我。`,

  plan: `## 五天四晚的安排

整体节奏是**前紧后松**：前两天把要预约的都走完，后面留给闲逛。

### 第 1 天：到达

1. 14:20 落地成田，坐 *Skyliner* 到上野（41 分钟）
2. 放下行李，去阿美横町吃点东西
   - 推荐「肉之大山」的炸牛排，站着吃，人均 60 元
   - 不想排队就去隔壁的拉面馆
     - 记得先买券
     - 只收现金
3. 晚上早点休息

### 第 2 天：博物馆

- 上午：东京国立博物馆，**9:30 开门就进**
- 下午：沿着不忍池走到根津神社

  要是下雨，改成去国立西洋美术馆，就在旁边，不用预约。

- 晚上：\`teamLab\` 的票在 19:00

---

还要你定的事：

- [x] 机票
- [x] 酒店（取消截止到 12 月 3 日）
- [ ] 要不要租移动 Wi-Fi
- [ ] 第 4 天去箱根还是镰仓

> 箱根看富士山要碰运气，12 月上旬有六成的日子是晴天。
>
> 镰仓不挑天气，坐电车也近一些。`,

  table: `三家的报价都到了，按三年总价排：

| 供应商 | 首年 | 三年总价 | 响应时间 | 备注 |
| :--- | ---: | ---: | :---: | --- |
| **云帆** | ¥128,000 | ¥342,000 | 2 小时 | 含迁移和两次培训 |
| 北辰科技 | ¥96,500 | ¥361,500 | 4 小时 | 第二年起涨 15%[^涨价] |
| Lumen Works | ¥151,200 | ¥398,000 | 30 分钟 | 7×24，有[专属经理][企业版] |

我倾向云帆：总价最低，而且\`API\` 和你们现在的系统对得上。北辰的首年看着便宜，是因为把实施费挪到了第二年。

[^涨价]: 写在合同附件里，可以谈。

[企业版]: https://www.example.com/plans/enterprise`,

  python: `原因找到了：\`merge\` 默认按两张表的**所有同名列**来连，你的两张表都有 \`日期\`，所以丢了行。指定连接的列就好：

\`\`\`python
import pandas as pd

def load(path: str) -> pd.DataFrame:
    """读一张表，日期列统一成 datetime。"""
    df = pd.read_csv(path, parse_dates=["日期"])
    return df[df["金额"] > 0]  # 退款另算

orders, refunds = load("orders.csv"), load("refunds.csv")
merged = orders.merge(refunds, on="订单号", how="left", suffixes=("", "_退款"))
merged["净额"] = merged["金额"] - merged["金额_退款"].fillna(0)
print(f"共 {len(merged)} 单，净额 {merged['净额'].sum():,.2f} 元")
\`\`\`

跑完应该是 **4,218** 单。要我顺便把它做成每周一自动跑的例行任务吗？`,

  languages: `同一件事的几种写法，都从标准输入读数字再求和。

TypeScript，用生成器，内存占用不随文件变大：

\`\`\`ts
import { createInterface } from "node:readline/promises";

async function* numbers(): AsyncGenerator<number> {
  for await (const line of createInterface({ input: process.stdin })) {
    const value = Number(line.trim());
    if (!Number.isNaN(value)) yield value;
  }
}

let total = 0;
for await (const value of numbers()) total += value;
console.log(\`总和：\${total.toLocaleString("zh-CN")}\`);
\`\`\`

Rust，出错时带行号：

\`\`\`rust
use std::io::{self, BufRead};

fn main() -> Result<(), Box<dyn std::error::Error>> {
    let mut total: f64 = 0.0;
    for (number, line) in io::stdin().lock().lines().enumerate() {
        let line = line?;
        total += line.trim().parse::<f64>().map_err(|e| format!("第 {} 行：{e}", number + 1))?;
    }
    println!("总和：{total:.2}");
    Ok(())
}
\`\`\`

命令行里一句就够：

\`\`\`bash
# 跳过空行和注释${" ".repeat(300)}，远处还有话
grep -vE '^\\s*(#|$)' numbers.txt | awk '{ sum += $1 } END { printf "%.2f\\n", sum }'
\`\`\`

数据已经在库里的话，交给数据库算最快：

\`\`\`sql
SELECT department, COUNT(*) AS people, ROUND(AVG(salary), 2) AS average
FROM employees
WHERE hired_at >= '2024-01-01' AND status <> 'left'
GROUP BY department
HAVING COUNT(*) > 3
ORDER BY average DESC;
\`\`\`

配置写在这里：

\`\`\`json
{
  "input": "numbers.txt",
  "skipEmpty": true,
  "limits": { "max": 1e9, "min": null }
}
\`\`\``,

  formula: `每月还款额由等额本息公式给出：

\\[
M = P \\cdot \\frac{r(1+r)^n}{(1+r)^n - 1}
\\]

其中 \\(P\\) 是贷款本金，\\(r\\) 是月利率，\\(n\\) 是期数。你的情况是 $$P = 1{,}200{,}000$$，年利率 3.1%，所以 \\(r = 0.031 / 12 \\approx 0.00258\\)，30 年共 \\(n = 360\\) 期，每月约 **5,124 元**。

$$
\\int_{-\\infty}^{\\infty} e^{-x^2}\\,dx = \\sqrt{\\pi}
\\qquad
\\begin{pmatrix} a & b \\\\ c & d \\end{pmatrix}^{-1} = \\frac{1}{ad-bc}\\begin{pmatrix} d & -b \\\\ -c & a \\end{pmatrix}
$$

提前还款从 $500 起，手续费 $20，这两个价格不是公式。写错的公式会这样显示：\\(\\frac{1}{\\)。`,

  footnotes: `新规定从明年 1 月 1 日起执行[^1]，跨年的项目按开票日期算[^2]。简单说：**12 月 31 日前开的票，照旧**。

[^1]: 《增值税法实施条例》第 52 条，全文见 <https://www.example.gov.cn/zhengce/2026/zzs.html>。
[^2]: 以发票上的日期为准，不是付款日期。`,

  links: `我查了这几处，说法一致：

- 官方文档：https://www.example.com/docs/getting-started/a1b2/12345?utm_source=chat&utm_medium=bot
- 讨论：[为什么默认关掉了缓存](https://github.com/example/project/issues/4821)，维护者在第 12 楼解释了原因
- 一个很长、没有空格的地址：https://cdn.example.com/assets/releases/2026/11/27/very-long-directory-name/another-quite-long-segment/package-with-an-extremely-long-name-that-never-ends.tar.gz
- 邮件：support@example.com

要算数可以找 [数据分析师](halvexbot://bot?id=analyst)，日报交给 [晨报](halvexbot://bot?id=digest)。默认模型在 [通用设置](halvexbot://settings?id=general) 里换；还没连日历的话，[点这里连上](halvexbot://apps?id=google)。`,

  mixed: `MacBook Pro 14英寸的M4 Pro版本比M3快约20%，续航从18小时到了22小时。如果你主要用Xcode和Figma，24GB内存够用；要跑本地模型，建议直接上48GB。

换行也要对：
第一行
第二行，结尾有两个空格  
第三行

# 一级标题
## 二级标题
#### 四级标题

\`行内代码\`、**粗体里的 \`代码\`**、***又粗又斜***、[**粗体链接**](https://example.com)、H~2~O、a\\*b\\*c、&copy; 2026、<b>不是标签</b>、5 < 7 && 7 > 5。`,
} as const;

/** A long answer with everything in it, about `length` characters. */
export function longText(length: number): string {
  // The texts come in the order in which they are written above, since string keys like these keep
  // their order of insertion. Moving or adding an entry therefore changes what a given length
  // contains. For the same texts, a shorter result is the beginning of a longer one.
  const parts = Object.values(texts);
  // Stays empty when `length` is 0, negative or NaN, because the condition of the loop is then
  // false at once. `Infinity` must not be passed: the loop would go on adding texts until memory
  // or the longest possible string runs out.
  let text = "";
  // Whole texts are added until there is enough, so the last one may reach past `length`. The
  // remainder starts the round again: with ten texts, index 10 gives 10 % 10 = 0, the first one.
  // The blank line after each keeps its last paragraph or table from running into the next text.
  // It also makes every turn add at least two characters, so the loop ends for any finite length
  // even if a text were empty.
  for (let index = 0; text.length < length; index++) text += `${parts[index % parts.length]}\n\n`;
  // Cuts off what the last text had too much: if 5,900 characters were there and a text of 400
  // came with its two line breaks, 6,302 become 6,000. For a whole number from 0 up the result has
  // exactly that length, in UTF-16 units, so an emoji outside the basic plane counts as two. The
  // cut heeds no structure and can leave a code block, a formula or a link open at the end.
  return text.slice(0, length);
}
