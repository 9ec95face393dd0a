/*
 * Provides the data of two quote cards, one for Hong Kong and one for American shares. Both have
 * the same frame of indices and groups, but their rows carry different fields, so together they
 * cover both shapes. Prices are ready-made text, while `change` stays a signed number.
 */
import { faviconService } from "../../../../../shared/defaults.ts";

const quoteLogo = (domain: string): string => faviconService(domain, 64);

/**
 * Without a domain the logo is an empty string and no favicon address is built; the rows that pass
 * none rely on this.
 */
const quoteRow = (
  name: string,
  symbol: string,
  cap: string,
  price: string,
  change: number,
  domain?: string,
) => ({ name, symbol, cap, price, change, logo: domain ? quoteLogo(domain) : "" });

/**
 * Rows appear here already ranked, from 30.98 down to 0.39 and from -7.14 to -2.56, so put a new
 * one in its place. Symbols are strings because a number would lose the leading zero of "00941".
 */
export const quotesHK = {
  kind: "quotes",
  title: "港股收盘涨跌幅",
  market: "港股",
  asOf: "12月1日 16:08 收盘",
  currency: "港元",
  capUnit: "亿",
  source: "示例数据",
  indices: [
    { name: "恒生指数", symbol: "HSI", price: "25,318.42", change: -1.24 },
    { name: "恒生科技", symbol: "HSTECH", price: "5,462.17", change: -2.05 },
  ],
  groups: [
    {
      title: "涨幅榜",
      items: [
        quoteRow("澜海生物", "02691", "86.4", "12.38", 30.98),
        quoteRow("泡泡玛特", "09992", "3,012.6", "224.80", 4.17, "popmart.com"),
        quoteRow("北辰新材", "01873", "41.2", "3.56", 2.3),
        quoteRow("中国移动", "00941", "18,340.5", "85.15", 0.95, "10086.cn"),
        quoteRow("长安水务", "03382", "127.9", "5.12", 0.39),
      ],
    },
    {
      title: "跌幅榜",
      items: [
        quoteRow("远岸科技", "06718", "58.3", "7.54", -7.14),
        quoteRow("小鹏汽车", "09868", "1,486.2", "77.90", -6.02, "xiaopeng.com"),
        quoteRow("快手", "01024", "2,731.8", "63.35", -5.21, "kuaishou.com"),
        quoteRow("青禾医疗", "02477", "93.7", "18.26", -4.88),
        quoteRow("美团", "03690", "6,120.4", "100.20", -4.35, "meituan.com"),
        quoteRow("南屿地产", "01963", "36.5", "1.87", -4.1),
        quoteRow("小米集团", "01810", "10,932.1", "42.06", -3.84, "mi.com"),
        quoteRow("恒川物流", "02618", "204.6", "9.31", -3.52),
        quoteRow("启明教育", "01797", "72.8", "6.44", -3.16),
        quoteRow("海澄食品", "03799", "151.3", "11.72", -2.9),
        quoteRow("云岭电力", "00836", "388.2", "16.05", -2.73),
        quoteRow("东岳影业", "01060", "64.9", "0.76", -2.56),
      ],
    },
  ],
};

/**
 * Rows have an `open` price in place of `cap` and `logo`, and `up` is set, which the other card
 * leaves out. `change` is typed, not derived from `open`. Coca-Cola and the Dow Jones cover a
 * change of exactly 0.
 */
export const quotesUS = {
  kind: "quotes",
  title: "美股自选",
  market: "美股",
  asOf: "12月1日收盘（北京时间 12月2日 5:00）",
  currency: "美元",
  up: "green",
  indices: [
    { name: "标普 500", price: "6,874.15", change: 0.42 },
    { name: "纳斯达克", price: "23,406.88", change: 0.71 },
    { name: "道琼斯", price: "47,812.30", change: 0 },
  ],
  groups: [
    {
      title: "自选股",
      items: [
        { name: "苹果", symbol: "AAPL", open: "281.20", price: "284.65", change: 1.05 },
        { name: "英伟达", symbol: "NVDA", open: "182.40", price: "185.92", change: 2.14 },
        { name: "微软", symbol: "MSFT", open: "498.10", price: "493.77", change: -0.83 },
        { name: "可口可乐", symbol: "KO", open: "71.36", price: "71.36", change: 0 },
      ],
    },
  ],
};
