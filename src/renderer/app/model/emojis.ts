/**
 * Turns a compact text table into a flat list of emojis once, when the module loads, and searches
 * that list by substring. Each row of the table gives a group and its entries, and the list keeps
 * their order, so the members of a group stay next to each other, in search results too. The words
 * in the table have to be in lower case, because a search lowers only the query.
 */
interface Emoji {
  emoji: string;
  /** Chinese and English, in lower case. */
  words: string;
  group: string;
}

// One group a row: its name, then each emoji with the words that find it.
const rows = `
表情|😀 笑 开心 grin smile happy|😄 大笑 开心 smile happy laugh|😂 笑哭 哈哈 joy lol laugh tears|🤣 笑翻 打滚 哈哈 rofl lol laugh|😊 微笑 害羞 blush smile|😍 喜欢 花痴 爱心眼 heart eyes love|🥰 幸福 喜欢 love adore|😘 飞吻 亲亲 kiss|😎 酷 墨镜 cool sunglasses|🤩 惊艳 星星眼 star struck wow|🤔 思考 想想 thinking hmm|🧐 研究 仔细看 monocle inspect|😮 惊讶 哇 wow surprised|😲 震惊 astonished shocked|😅 尴尬 流汗 sweat phew|😬 咧嘴 尴尬 grimace awkward|🙂 微笑 还行 slight smile|🙃 倒脸 无奈 upside down|😉 眨眼 wink|😌 安心 放松 relieved calm|😴 睡觉 困 sleep zzz|🥱 哈欠 困 yawn bored|😪 困 瞌睡 sleepy tired|😭 大哭 伤心 sob cry sad|😢 哭 难过 cry sad tear|😤 哼 不服 triumph huff|😡 生气 愤怒 angry mad rage|🤯 爆炸 震撼 mind blown exploding|😱 尖叫 吓 scream fear|🥺 拜托 可怜 pleading please|😇 天使 乖 angel innocent|🤗 拥抱 抱抱 hug|🤫 嘘 安静 保密 shush quiet secret|🤐 闭嘴 拉链 zipper mouth silence|🫡 敬礼 收到 遵命 salute yes sir|🫠 融化 melting|🥳 庆祝 派对 party celebrate|😵 晕 dizzy|🤓 书呆子 学霸 nerd geek|🤖 机器人 robot bot|👻 鬼 幽灵 ghost boo|💀 骷髅 笑死 skull dead|🙈 不看 猴子 害羞 monkey see no evil
手势|👍 赞 好 like thumbs up yes|👎 踩 不好 dislike thumbs down no|👏 鼓掌 clap applause|🙌 欢呼 举手 hooray raised hands|🙏 谢谢 拜托 感谢 thanks please pray|🤝 握手 合作 成交 handshake deal|👌 好的 没问题 ok fine|✌️ 耶 胜利 victory peace|🤞 祈祷 好运 fingers crossed luck|🤘 摇滚 rock|👋 你好 再见 挥手 hi hello bye wave|💪 加油 力量 strong muscle|👀 看看 围观 关注 eyes look watching|🫶 比心 heart hands love|✍️ 写 记下 write note|🤙 打电话 联系 call me|☝️ 第一 注意 point up one|👉 指 这个 point right|🫵 你 指你 you point
爱心|❤️ 爱心 红心 爱 red heart love|🧡 橙心 orange heart|💛 黄心 yellow heart|💚 绿心 green heart|💙 蓝心 blue heart|💜 紫心 purple heart|🖤 黑心 black heart|🤍 白心 white heart|💔 心碎 broken heart|💯 满分 一百 hundred perfect score|💖 闪亮的心 sparkling heart|💕 两颗心 two hearts
物品|🎉 庆祝 撒花 party tada|🎊 彩球 庆祝 confetti party|🎁 礼物 gift present|🏆 奖杯 冠军 trophy win|🥇 金牌 第一 gold medal first|🔥 火 热门 fire hot lit|⭐ 星星 收藏 star favorite|✨ 闪亮 全新 sparkles new shiny|🌟 闪星 glowing star|⚡ 闪电 快 lightning fast zap|💡 灯泡 主意 点子 idea bulb|📌 图钉 置顶 pin|📎 回形针 附件 paperclip attachment|📝 笔记 备忘 memo note write|📅 日历 日期 calendar date|⏰ 闹钟 时间 提醒 alarm clock time|☕ 咖啡 休息 coffee break|🍵 茶 tea|🍺 啤酒 beer|🍻 干杯 啤酒 cheers beers|🍰 蛋糕 cake dessert|🍕 披萨 pizza|🚀 火箭 上线 发布 rocket launch ship|🛠️ 工具 修理 tools fix build|🐛 虫子 故障 bug|📈 上涨 增长 chart up growth|📉 下跌 下降 chart down drop|💰 钱 预算 money budget|🧠 大脑 聪明 brain smart|👑 皇冠 王 crown king|🌈 彩虹 rainbow|☀️ 太阳 晴天 sun sunny|🌧️ 下雨 雨天 rain rainy|❄️ 雪花 冷 snow cold|🌙 月亮 晚安 moon night|🐶 狗 小狗 dog puppy|🐱 猫 小猫 cat kitty|🐼 熊猫 panda|🐢 乌龟 慢 turtle slow
符号|✅ 完成 对 勾 check done yes|❌ 错 取消 cross no wrong|⚠️ 警告 小心 warning caution|❓ 问号 疑问 question|❗ 感叹号 重要 exclamation important|⭕ 圈 正确 circle|🆗 好的 可以 ok|🆕 新 new|🔜 马上 快了 soon|➕ 加 增加 plus add|➖ 减 减少 minus remove|🔁 重复 再来 repeat again loop|🔒 锁 保密 lock private|🔑 钥匙 关键 key|🎯 目标 命中 target goal bullseye|💬 对话 评论 chat comment speech|💤 睡觉 zzz sleep|🆘 求助 救命 sos help`;

export const emojis: readonly Emoji[] = rows
  .trim()
  .split("\n")
  .flatMap((row) => {
    // "|" parts the entries and a single space parts an emoji from its words, so neither can be
    // used within a word. In the row 手势, the entry "👍 赞 好 like thumbs up yes" becomes the emoji 👍
    // with the words "赞 好 like thumbs up yes".
    const [group = "", ...entries] = row.split("|");
    return entries.map((entry) => {
      const [emoji = "", ...words] = entry.split(" ");
      return { emoji, words: words.join(" "), group };
    });
  });

/**
 * Matches anywhere in the joined words: "thumbs up" is found across two of them, and "ok" also
 * finds 👀 through "look". An emoji itself has to be the whole query. An empty or blank query is
 * part of every string, so it returns the full list.
 */
export function searchEmoji(query: string): readonly Emoji[] {
  const wanted = query.trim().toLowerCase();
  return emojis.filter(({ emoji, words }) => emoji === wanted || words.includes(wanted));
}
