/** Words that nicknames and bios can't contain. They refer to sex offers, drugs, other apps and minors. */
const words = `
  zy 资源 学习资料 原味 幼犬 骚 榨精 榨汁 鸡巴 粗口 暴露 看片 龟头 色色 文爱 sm 野裸 甜椒 舔 耐0
  互看 钢筋 多人 3p 1m 日你 m0 1s 0m 0s 想吃 想闻 星巴克 麦当劳 奴 瑟瑟 控射 精牛 农 臭脚 精液 yw 🍆
  🧦 🍑 👨‍🌾 🍔 打桩 袜 上床 金钱关系 金主 性瘾 贱狗 龟责 喜🍌 换私 找0 找1 寻1 寻0 求1 求0 互攻
  互受 约吗 yp 一夜情 419 可约 有地 大屌 粗大 硬了 想要 湿了 dom sub 找主 想月 看男人 约不 1来 0来
  要1 要0 按摩 推拿 果聊 裸聊 母狗 公狗 调教 叫爹 c我 给c不 s货 找个1 找个0 rush 冰毒 k他命 大麻 k粉
  叶子 白粉 果子 weed 嗨药 网站 vx 微信 qq 薇 软件 破解 blued 翻咔 翻卡 gyou qing 钉钉 bromatch
  出视频 小蓝账号 推特 电报 扣扣 我17 我16 我15 我14 我13 我12 17岁 16岁 15岁 14岁 13岁 12岁 年龄小
  年龄不 未成年 没成年 带价 付费 💰 包养 有偿 求包 正太
`
  .trim()
  .split(/\s+/);

/** Returns the first banned word in the text, ignoring case. */
export function findBannedWord(text: string): string | undefined {
  const lower = text.trim().toLowerCase();
  return words.find((word) => lower.includes(word));
}
