/*
 * Shows the weather, then a trip to Shanghai from the list of flights to the failed payment, then
 * a held ticket, hotels, cars and places to sit. The flight pieces above the stretch are combined
 * by spreading, where a later field replaces an earlier one. The flights picked for the trip are
 * defined once and reused in the listing, in the person's booking request and in the itinerary, so
 * these agree. The weather is put together by hand instead of through `card`, because its tool
 * result has to carry the weather itself. `now` serves just the held ticket, which stays valid for
 * 20 minutes more.
 */
import { toolCall, toolResult } from "../../message.ts";
import { bot, card, person } from "../build.ts";
import { minute } from "../names.ts";
import { photo, type Stretch } from "./stretch.ts";
import { nakano } from "./weather.ts";

/**
 * The airport names are kept apart from the route because the short entries, such as the chosen
 * flight in the listing, go without them. For the way back the itinerary swaps them, taking
 * `fromName` from `pudong` and `toName` from `narita`.
 */
const narita = { from: "NRT", fromName: "成田国际机场" };
const pudong = { to: "PVG", toName: "上海浦东国际机场" };
/**
 * Spread first in a flight, so that the flight can replace parts of it.
 */
const there = { from: "NRT", to: "PVG", stops: "直飞" };
const back = { from: "PVG", to: "NRT", stops: "直飞" };
/**
 * Used in the listing, its subtitle and the itinerary, so the day of departure changes in one
 * place.
 */
const dayThere = "12月19日";
const dayBack = "12月23日";

/** The flights that the person takes. */
const chosen = {
  ...there,
  airline: "全日空",
  cabin: "经济舱",
  depart: "9:40",
  arrive: "12:25",
  duration: "3 小时 45 分",
  price: "US$352",
};

/**
 * `price` is for both ways and `extra` is what it adds to the outward fare: US$352 + US$12 =
 * US$364. The booking request quotes this price, and the itinerary's typed total must match it, as
 * must its parts, US$268 + US$96. The duration allows for Shanghai being an hour behind Tokyo:
 * 13:35 to 17:25 looks like 3:50 but is 2:50.
 */
const homeward = {
  ...back,
  airline: "全日空",
  cabin: "经济舱",
  depart: "13:35",
  arrive: "17:25",
  duration: "2 小时 50 分",
  price: "US$364",
  extra: "+US$12",
  flight: "NH 920",
  aircraft: "波音 787-9",
};

/**
 * Entries differ in detail on purpose of coverage: the first has names, baggage and change terms,
 * the last is the bare chosen flight. In the second, `from` has to follow the spread of `there`,
 * or NRT would replace HND. It lands at 1:20 on the next day, hence `plusDays` 1, and with the
 * hour's difference 22:45 to 1:20 makes 3:35.
 */
const flights = [
  {
    ...there,
    ...narita,
    ...pudong,
    airline: "中国东方航空",
    cabin: "经济舱",
    date: dayThere,
    depart: "13:55",
    arrive: "16:35",
    duration: "3 小时 40 分",
    price: "US$386",
    aircraft: "空客 A321",
    flight: "MU 524",
    baggage: "以航空公司的说明为准",
    change: "没有写明",
    refund: "没有写明",
  },
  {
    ...there,
    ...pudong,
    from: "HND",
    fromName: "东京羽田机场",
    airline: "春秋航空",
    cabin: "经济舱",
    date: dayThere,
    depart: "22:45",
    arrive: "1:20",
    plusDays: 1,
    duration: "3 小时 35 分",
    price: "US$204",
    aircraft: "空客 A320",
    flight: "9C 8516",
  },
  chosen,
];

/**
 * One return for each airline in `flights`, priced as a round trip with the same airline: Spring
 * Airlines is US$204 + US$19 = US$223, and China Eastern adds nothing to its US$386. A changed
 * outward price therefore has to be carried over here by hand.
 */
const returns = [
  {
    ...back,
    airline: "中国东方航空",
    cabin: "经济舱",
    depart: "9:05",
    arrive: "12:50",
    duration: "2 小时 45 分",
    price: "US$386",
    extra: "+US$0",
    flight: "MU 523",
  },
  {
    ...back,
    airline: "春秋航空",
    cabin: "经济舱",
    depart: "18:10",
    arrive: "22:05",
    duration: "2 小时 55 分",
    price: "US$223",
    extra: "+US$19",
  },
  homeward,
];

/**
 * Gives "NRT 9:40→PVG 12:25" for the chosen flight and "PVG 13:35→NRT 17:25" for the one home.
 * `homeward` fits the parameter because it has every field of `chosen`; its additional ones do no
 * harm.
 */
const legOf = ({ from, depart, to, arrive }: typeof chosen): string => `${from} ${depart}→${to} ${arrive}`;

/** As the flights card asks for both ways. */
const booking = `以 ${homeward.price} 预订 ${chosen.airline} 往返，${legOf(chosen)} 和 ${legOf(homeward)}，${chosen.cabin}`;

/** The weather, and where to go, stay and sit down. */
export const travel: Stretch = (at, now) => [
  person(at(24.85), "⑩-3 今天出门要穿多少？（天气卡）"),
  bot(at(24.9), [toolCall("g-wx", "ui__weather", { place: "Nakano, Tokyo", name: "中野" })]),
  toolResult("g-wx", { shown: true, weather: nakano }),
  bot(at(24.95), "中野白天 10° 上下，有太阳，带件薄外套就够了。"),

  person(at(25.1), "⑩-4 十二月回一趟上海（机票卡）"),
  ...card(
    "g-fly",
    at(25.2),
    "去程先挑一班，再选回来的。",
    {
      kind: "flights",
      title: "Tokyo → Shanghai",
      subtitle: `${dayThere} · 1 位成人 · 经济舱`,
      source: "Google 航班",
      items: flights,
      returnTitle: "Shanghai → Tokyo",
      returnSubtitle: `${dayBack} · 1 位成人 · 经济舱`,
      returns,
    },
    "ui__listing",
  ),
  person(at(25.22), booking),
  ...card(
    "g-trip",
    at(25.25),
    "去付款的时候，这个价格已经没有了。要重新搜一遍吗？",
    {
      kind: "itinerary",
      title: "Tokyo ⇄ Shanghai",
      subtitle: `${dayThere} – ${dayBack} · 1 位成人`,
      items: [
        {
          ...chosen,
          ...narita,
          ...pudong,
          date: dayThere,
          flight: "NH 919",
          aircraft: "波音 787-9",
        },
        { ...homeward, fromName: pudong.toName, toName: narita.fromName, date: dayBack },
      ],
      booking: {
        total: "US$364",
        base: "US$268",
        taxes: "US$96",
        fare: "经济舱 · 标准",
        fareNote: "座位在值机时分配",
        baggage: "2 件托运行李，每件 23 kg",
        change: "起飞前可以改，收 US$90",
        refund: "起飞前可以退，收 US$180",
        expired: true,
      },
    },
    "ui__listing",
  ),

  person(at(25.3), "⑩-5 大阪住两晚，顺便把去札幌的票留着（酒店卡，点开看酒店页）"),
  ...card(
    "g-trip-held",
    at(25.3),
    "去札幌的票先留住了，确认了我再往下订。",
    {
      kind: "itinerary",
      title: "Tokyo → Sapporo",
      subtitle: "12月28日 · 1 位成人",
      items: [
        {
          airline: "日本航空",
          from: "HND",
          to: "CTS",
          depart: "10:30",
          arrive: "12:05",
          date: "12月28日",
          flight: "JL 511",
          duration: "1 小时 35 分",
        },
      ],
      booking: { total: "¥24,310", fare: "经济舱 · 早鸟", validUntil: now + 20 * minute },
    },
    "ui__listing",
  ),
  ...card(
    "g-hotel",
    at(25.4),
    "大阪这四家评分都在四分以上，离车站也近。",
    {
      kind: "hotels",
      title: "大阪",
      subtitle: "12月5日 – 12月7日 · 1 位成人",
      source: "Booking.com",
      total: 11,
      items: [
        {
          name: "中之岛河岸酒店",
          image: photo("1566073771259-6a8506099945"),
          images: [
            photo("1566073771259-6a8506099945"),
            photo("1582719478250-c89cae4dc85b"),
            photo("1590490360182-c33d57733427"),
            photo("1571896349842-33c89424de2d"),
          ],
          price: "¥21,600",
          rating: 4.6,
          reviews: 8,
          stars: 4,
          rooms: 4,
          address: "大阪市北区中之岛 3-2-4",
          url: "https://www.booking.com/city/jp/osaka.html",
          lat: 34.6932,
          lon: 135.4931,
        },
        {
          name: "梅田天际酒店",
          image: photo("1542314831-068cd1dbfeeb"),
          price: "¥17,800",
          rating: 4.4,
          stars: 4,
          url: "https://www.booking.com/city/jp/osaka.html",
          lat: 34.7053,
          lon: 135.4902,
        },
        {
          name: "难波花园旅馆",
          image: photo("1551882547-ff40c63fe5fa"),
          price: "¥12,400",
          rating: 4.2,
          stars: 3,
          lat: 34.6634,
          lon: 135.5017,
        },
        {
          name: "新大阪站前旅馆",
          image: photo("1611892440504-42a792e24d32"),
          price: "¥9,800",
          rating: 4.1,
          stars: 3,
          lat: 34.7331,
          lon: 135.4999,
        },
      ],
    },
    "ui__listing",
  ),

  person(at(25.5), "⑩-6 在机场租辆车（租车卡）"),
  ...card(
    "g-car",
    at(25.6),
    "五个人坐得下的有这三款。",
    {
      kind: "cars",
      title: "关西国际机场",
      subtitle: "12月5日 10:00 取车 – 12月7日 10:00 还车 · 2 天",
      items: [
        {
          name: "丰田 卡罗拉",
          image: photo("1549317661-bd32c8ce0db2"),
          price: "¥13,200",
          seats: 5,
          company: "丰田租车",
          payAtCounter: true,
        },
        {
          name: "马自达 CX-5",
          image: photo("1533473359331-0135ef1b58bf"),
          price: "¥19,800",
          seats: 5,
          company: "欧力士租车",
        },
        {
          name: "本田 飞度",
          image: photo("1494976388531-d1058494cdd8"),
          price: "¥11,600",
          seats: 5,
          company: "日产租车",
        },
      ],
      more: { label: "更多车辆", prompt: "再看看别的车型" },
    },
    "ui__listing",
  ),

  person(at(25.7), "⑩-7 附近哪儿能坐下来写东西？（地点卡）"),
  ...card(
    "g-place",
    at(25.8),
    "走路十分钟以内有三家，第三家今天已经关了。",
    {
      kind: "places",
      source: "Google 地图",
      items: [
        {
          name: "北口咖啡",
          image: photo("1554118811-1e0d58224f24"),
          rating: 4.5,
          open: true,
          hours: "21:00 关门",
          category: "咖啡馆",
          priceLevel: "$",
          address: "中野 5-52-15",
          lat: 35.7079,
          lon: 139.6655,
        },
        {
          name: "树下书房",
          image: photo("1501339847302-ac426a4a7cbb"),
          rating: 4.3,
          open: true,
          hours: "20:00 关门",
          category: "咖啡馆",
          priceLevel: "$",
          address: "中野 3-34-28",
          website: "https://cafe.example/",
        },
        {
          name: "早安烘焙",
          image: photo("1453614512568-c4024d13c247"),
          rating: 4.6,
          open: false,
          hours: "明天 8:00 开门",
          category: "咖啡馆",
          priceLevel: "$",
          address: "新井 1-9-3",
        },
      ],
    },
    "ui__listing",
  ),
];
