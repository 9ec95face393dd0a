/*
 * Plays through shopping, charts, a parcel and its order, a dinner and some posts, as pairs of a
 * request and its card. Data that several cards must agree on is kept once above the stretch: the
 * order number for the parcel and the order, and the restaurant for the listing, the booking and
 * the calendar entry. The chart takes its labels and values from the same pairs, so the two lists
 * cannot differ in length. The sentences around the cards repeat figures by hand, such as the 66
 * for Shinjuku's Friday, and must be edited along with the data.
 */
import { answered, card, person } from "../build.ts";
import { day } from "../names.ts";
import { photo, type Stretch } from "./stretch.ts";

/**
 * Gives a date such as "2026-11-28" for a `now` on 27 November 2026 and one day: the first ten
 * characters of the ISO form are the date. That form is in UTC, so the day turns at midnight UTC,
 * whatever the time zone of the machine. An invalid time makes `toISOString` throw. The stretch in
 * others.ts uses this too, for a parcel due in two days.
 */
export const dateAfter = (now: number, days: number): string =>
  new Date(now + days * day).toISOString().slice(0, 10);

/**
 * Spread into both the shipment card and the order card, so that they show the same shop and order
 * number. The order's total is typed separately and has to match its items: ¥3,280 + ¥1,080 =
 * ¥4,360.
 */
const store = { title: "亚马逊", order: "249-8036127-4402618" };

/** Trading days from 28 October to 27 November 2026, and the closing price of each. */
const closings: [date: string, price: number][] = [
  ["10/28", 268.4],
  ["10/29", 271.1],
  ["10/30", 270.2],
  ["11/2", 266.8],
  ["11/3", 269.5],
  ["11/4", 272.9],
  ["11/5", 274.3],
  ["11/6", 273.6],
  ["11/9", 276.8],
  ["11/10", 275.2],
  ["11/11", 273.4],
  ["11/12", 270.7],
  ["11/13", 272.1],
  ["11/16", 269.9],
  ["11/17", 267.3],
  ["11/18", 268.8],
  ["11/19", 271.6],
  ["11/20", 275.9],
  ["11/23", 278.2],
  ["11/24", 280.1],
  ["11/25", 279.4],
  ["11/27", 281.7],
];

/**
 * Spread into the listing card, which adds `kind` and `source`; the subtitle also goes into the
 * person's request. `as const` makes `items` a tuple of known length, so the compiler knows that
 * the first restaurant exists and that its second slot is "19:00".
 */
const dinner = {
  title: "中野的晚饭",
  subtitle: "12月2日 · 2 人",
  items: [
    {
      name: "鸟屋 中野店",
      rating: 4.4,
      category: "烤鸡肉串",
      priceLevel: "$$",
      address: "中野 5-56-10",
      wait: 15,
      slots: ["18:30", "19:00", "20:15"],
    },
    {
      name: "海风食堂",
      rating: 4.2,
      category: "海鲜",
      priceLevel: "$$",
      address: "中野 2-29-8",
      slots: ["18:00", "19:30"],
    },
  ],
} as const;

/**
 * The first restaurant is the one that gets booked, so reordering `items` changes the request, the
 * reservation and the place of the calendar entry together. The request and the reservation read
 * `slots[1]`, here 19:00, but the calendar entry has "19:00–21:00" as plain text. Changing the
 * slots or their order therefore means changing that text as well.
 */
const [place] = dinner.items;

/** Things to buy and where they are, figures, tables and dates. */
export const purchases: Stretch = (at, now) => [
  person(at(25.85), "⑩-8 想买把能放进包里的伞（商品卡）"),
  ...card(
    "g-shop",
    at(25.9),
    "这三把都不到 300 克。",
    {
      kind: "products",
      items: [
        {
          name: "超轻三折伞 藏青",
          image: photo("1519692933481-e162a57d6721"),
          price: "¥2,980",
          note: "168 克，伞面 50 厘米",
          source: "亚马逊",
          url: "https://www.amazon.co.jp/",
        },
        {
          name: "晴雨两用伞 米白",
          image: photo("1515694346937-94d85e41e6f0"),
          price: "¥1,990",
          note: "245 克，遮光 99%",
          source: "无印良品",
          url: "https://www.muji.com/jp/",
          badge: "最低价",
        },
        {
          name: "自动开合伞 黑",
          image: photo("1428592953211-077101b2021b"),
          price: "¥3,480",
          note: "290 克，一只手就能收",
          source: "乐天",
          oldPrice: "¥4,980",
          deal: "限时直降",
          dealNote: "比平时便宜三成",
          dealTerms: "到 12 月 4 日 23:59，每人限买两把",
        },
      ],
    },
    "ui__listing",
  ),

  person(at(25.91), "⑩-9 苹果最近一个月的股价（图表卡）"),
  ...answered(
    "g-chart",
    at(25.92),
    "画成了折线。",
    {
      kind: "chart",
      chart: "line",
      title: "苹果收盘价",
      subtitle: "10 月 28 日 – 11 月 27 日",
      unit: "$",
      labels: closings.map(([date]) => date),
      series: [{ name: "AAPL", values: closings.map(([, price]) => price) }],
      source: "示例数据",
    },
    "月中跌到过 $267，之后一路涨回来，27 日收在最高点。",
  ),

  person(at(25.93), "⑩-10 三家店这周卖得怎么样？（柱状图）"),
  ...answered(
    "g-bar",
    at(25.94),
    "按天摆在一起看。",
    {
      kind: "chart",
      chart: "bar",
      title: "工作日营业额",
      unit: "万",
      labels: ["周一", "周二", "周三", "周四", "周五"],
      series: [
        { name: "新宿", values: [42, 38, 45, 51, 66] },
        { name: "涩谷", values: [37, 35, 36, 44, 59] },
        { name: "吉祥寺", values: [21, 24, 22, 26, 33] },
      ],
      source: "收银系统",
    },
    "三家都是周五最高，新宿一天就有 66 万。",
  ),

  person(at(25.95), "⑩-11 上个月的钱花哪儿了？（饼图）"),
  ...answered(
    "g-pie",
    at(25.96),
    "按类别分好了。",
    {
      kind: "chart",
      chart: "pie",
      title: "11 月的开销",
      unit: "¥",
      labels: ["房租", "吃饭", "购物", "交通", "其他"],
      series: [{ values: [98_000, 46_200, 31_500, 12_800, 18_400] }],
    },
    "房租占了将近一半，吃饭排第二。",
  ),

  person(at(25.97), "⑩-12 我的包裹到哪儿了？（快递卡）"),
  ...answered(
    "g-ship",
    at(25.98),
    "查到了。",
    {
      kind: "shipment",
      ...store,
      stage: "in_transit",
      eta: dateAfter(now, 1),
      carrier: "大和运输",
      tracking: "4902-1187-3356",
      url: "https://www.amazon.co.jp/gp/css/order-history",
      items: ["折叠收纳箱（两只装）", "封箱胶带"],
      events: [
        { time: "今天 6:12", text: "到达中野营业所" },
        { time: "昨天 22:40", text: "离开东京分拣中心" },
        { time: "昨天 15:05", text: "卖家已发货" },
      ],
    },
    "已经到中野了，明天送到。",
  ),

  person(at(25.99), "⑩-13 这单都买了什么？（订单卡）"),
  ...answered(
    "g-order",
    at(26),
    "一共两样。",
    {
      kind: "order",
      ...store,
      status: "已付款",
      when: "11月26日 21:14",
      total: "¥4,360",
      url: "https://www.amazon.co.jp/gp/css/order-history",
      items: [
        { name: "折叠收纳箱（两只装）", qty: 1, price: "¥3,280" },
        { name: "封箱胶带", qty: 3, price: "¥1,080" },
      ],
    },
    "都是搬家用的，没有重复买。",
  ),

  person(at(26.01), "⑩-14 周三晚上两个人，在中野吃饭（可订时段、预订卡）"),
  ...card(
    "g-dining",
    at(26.02),
    "这两家还有位子，点一个时间我就去订。",
    { kind: "places", source: "Google 地图", ...dinner },
    "ui__listing",
  ),
  person(at(26.03), `帮我订「${place.name}」${dinner.subtitle} ${place.slots[1]} 的位子`),
  ...answered(
    "g-resv",
    at(26.04),
    "正在订。",
    {
      kind: "reservation",
      category: "restaurant",
      title: place.name,
      when: `12月2日 周三 ${place.slots[1]}`,
      party: "2 人",
      place: "中野站北口",
      address: place.address,
      confirmation: "TN-48213",
      status: "已确认",
      url: "https://tables.example/TN-48213",
    },
    "订好了。迟到超过 15 分钟，位子会让给别人。",
  ),

  person(at(26.05), "⑩-15 写进日历，叫上佐藤（日历卡）"),
  ...answered(
    "g-event",
    at(26.06),
    "好。",
    {
      kind: "event",
      status: "created",
      title: "和佐藤吃晚饭",
      when: "12月2日 周三 19:00–21:00",
      location: place.name,
      calendar: "个人",
      guests: ["佐藤"],
    },
    "加好了，邀请也发给佐藤了。",
  ),

  person(at(26.07), "⑩-16 大家怎么说新出的离线模式？（帖子卡）"),
  ...answered(
    "g-posts",
    at(26.08),
    "挑了两条说得最具体的。",
    {
      kind: "posts",
      source: "X",
      items: [
        {
          author: "Mina Hart",
          handle: "minahart_notes",
          text: "Wrote a whole trip report on the plane, landed, and it was on my phone before I found my seat on the train. Offline mode is finally what it should have been.",
          time: "11月26日",
          url: "https://x.com/search?q=offline%20mode",
          likes: "12.4K",
          reposts: "1.8K",
          replies: "342",
        },
        {
          author: "阿鲤",
          handle: "ali_writes",
          text: "离线模式好用，但两台设备同时改同一段，会留下两份，要自己合。",
          time: "11月27日",
          url: "https://x.com/search?q=%E7%A6%BB%E7%BA%BF%E6%A8%A1%E5%BC%8F",
          likes: 286,
          reposts: 41,
          replies: 19,
        },
      ],
    },
    "一条夸，一条提醒：两台设备同时改，会留下两份。",
  ),
];
