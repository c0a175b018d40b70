/**
 * In order of priority: if the text contains several of these words, the user is told about the first one.
 */
const BLOCKED_WORDS = `
  zy 资源 学习资料 原味 骚 榨精 鸡巴 粗口 网站 暴露 看片 龟头 色色 软件 破解 文爱 sm 野裸 舔 耐0
  日你 互看 钢筋 sao 1m m0 1s 奴 想闻 瑟瑟 控射 精牛 臭脚 精液 yw 🍆 上床 勾8 想吃 放烟花
  约炮 艾草 互飞 跪下 贱狗 被取 超市我 s农 农s 龟责 带价 叫爹 c我 给c不 s货 找1 找0 找个1 找个0
  大扔子 大奶子 大耐子 想吸 寻1 寻0 求1 求0 互攻 互受 约吗 yp 一夜情 419 可约 有地 大屌 粗大
  硬了 想要 湿了 dom sub 找主 想月 看男人 约不 1来 0来 要1 要0 按摩 推拿 爸爸 妈妈 妈的 你妈
  裸聊 果聊 母狗 公狗 调教 rush 冰毒 大麻 k粉 叶子 白粉 果子 weed 嗨药 qq 微信 blued 翻咔
  钉钉 bromatch qing vx gyou 出视频 小蓝账号 推特 电报 扣扣 17岁 16岁 15岁 14岁
  13岁 12岁 未成年 没成年 包养 金主 有偿 求包 正太
`
  .trim()
  .split(/\s+/);

/**
 * Returns a blocked word that occurs in the text, or undefined. Ignores case, and finds blocked words even
 * inside other words.
 */
export function findBlockedWord(text: string): string | undefined {
  const lowerCaseText = text.toLowerCase();
  return BLOCKED_WORDS.find((word) => lowerCaseText.includes(word));
}
