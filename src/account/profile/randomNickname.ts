/*
 * Builds random nicknames from word lists. A pattern for the current language is drawn, its lists
 * are replaced by random words, and a random suffix is added before the result is cut to the
 * permitted width. A nickname with a banned or blocked word is thrown away and a new one is drawn.
 * The lists are plain data, set up once when the module loads.
 */
import { findBannedWord } from '@/app/texts/bannedProfileWords';
import { findBlockedWord } from '@/app/texts/blockedPostWords';
import { type Language, texts } from '@/app/texts/texts';
import { limitNickname } from './nickname';

/**
 * Must stand above the lists, which call it while the module loads. Words are separated by exactly
 * one space: a second one would add an empty word.
 */
const split = (words: string) => words.split(' ');

const vibeWords = split(
  '阳光 清爽 热血 元气 硬朗 结实 少年感 运动系 海盐味 奶狗系 狼狗系 寸头 小麦色 荷尔蒙 低调 干净',
);
const bodyWords = split('胸肌 腹肌 背肌 手臂 大腿 肩膀 腰线 小腿 锁骨 背阔 肱二头 斜方肌');
const sportWords = split(
  '篮球 足球 游泳 健身 田径 拳击 网球 排球 骑行 滑雪 冲浪 橄榄球 棒球 攀岩 跑步 飞盘 羽毛球 乒乓球 赛艇 铁人三项 跳高 短跑 举铁 深蹲',
);
const brightWords = split(
  '阳光 清爽 明朗 开朗 热血 元气 夏日 海风 薄荷 橘子汽水 白衬衫 小麦色 晨跑 微笑 奶盐 干净',
);
const sportRoleWords = split(
  '篮球队长 足球前锋 泳队学长 健身教练 短跑少年 拳击陪练 网球队友 排球主攻 骑行搭子 滑雪新人 冲浪男孩 橄榄球手 棒球捕手 攀岩搭档 晨跑男孩 飞盘队友 羽球队长 赛艇选手 铁三新人 举铁搭子',
);
const buddyWords = split('男孩 少年 学长 队友 搭子 同桌 教练 新人 校草 室友 前锋 主攻');
const placeWords = split(
  '篮球场 操场 游泳馆 健身房 更衣室 跑道 球场边 体育馆 看台 单车道 海边 训练场 器械区 晨跑路上',
);
const animalWords = split('狼 豹 虎 狮 熊 鲨 龙 鹰 马 公牛 柴犬 金毛');
const latinNames = split(
  'Alex Chris Jason Kevin Ryan Tyler Brandon Eric Jordan Dylan Leo Max Noah Evan Logan Mason',
);
const givenNames = split('天野 亦辰 烈阳 景川 星河 擎宇 柏然 修远 予白 向南 明澈 砚舟 云深 承风 一鸣 知夏');
const actionWords = split('晨跑 冲刺 投篮 扣杀 引体向上 深蹲 卧推 划水 挥拍 起跳 热身 拉伸 加练 补水');
const gearWords = split('护腕 钉鞋 拳套 泳镜 头带 护膝 负重背心 杠铃 球拍 单车 篮球 足球 白毛巾 运动包');
const colourWords = split('海盐蓝 奶油白 薄荷绿 阳光橙 球衣红 训练黑 小麦金 天空蓝 月光白 雾灰');

/**
 * English words have at most 6 letters here and figures at most 7. With the suffix that makes 19,
 * so English nicknames are never cut.
 */
const moodWords = split(
  'Sunny Bold Quiet Lucky Salty Mellow Wild Early Golden Minty Happy Sporty Calm Cosy Swift',
);
const figureWords = split(
  'Runner Climber Surfer Rower Swimmer Skater Hiker Keeper Striker Boxer Wolf Otter Tiger Bear Falcon Shark Husky',
);

/**
 * The patterns for nicknames. Each part of a pattern is a fixed string, or a list from which a random word is
 * picked.
 */
const patterns: Record<Language, (string | string[])[][]> = {
  zh: [
    [vibeWords, bodyWords, sportWords, '男'],
    [brightWords, sportRoleWords],
    [placeWords, '的', buddyWords],
    [animalWords, '系', sportRoleWords],
    [latinNames, '·', givenNames],
    [actionWords, gearWords],
    [colourWords, sportRoleWords],
  ],
  en: [[moodWords, figureWords]],
};

/** Suggests a nickname with a random suffix. The suffix is shortened if the nickname would be too long. */
export function generateRandomNickname(): string {
  for (;;) {
    // The language is read for each attempt, so a change of language needs no reload.
    const pattern = pick(patterns[texts.language]);
    const words = pattern.map((part) => (typeof part === 'string' ? part : pick(part)));
    // The suffix comes last because limitNickname cuts from the end. For example, 运动系胸肌篮球男 has a
    // width of 16, which leaves room for 4 of the suffix's 6 characters.
    const nickname = limitNickname(words.join('') + randomSuffix());
    // The random suffix can contain a blocked word by chance.
    if (!findBannedWord(nickname) && !findBlockedWord(nickname)) return nickname;
  }
}

function randomSuffix(): string {
  const hexDigits = crypto.randomUUID().slice(0, 4);
  // 36 ** 2 is 1296, so the number has one or two digits in base 36. Padding keeps the length
  // fixed: 35 becomes "0z" and 1295 becomes "zz".
  const lettersAndDigits = randomInt(36 ** 2)
    .toString(36)
    .padStart(2, '0');
  return hexDigits + lettersAndDigits;
}

/**
 * The list must not be empty: a limit of 0 makes the index NaN and the result undefined.
 */
const pick = <Value>(values: readonly Value[]): Value => values[randomInt(values.length)]!;

/**
 * Gives a whole number from 0 to limit - 1. The limits used here are tiny compared with 2 ** 32,
 * so the remainder favours small numbers only imperceptibly.
 */
const randomInt = (limit: number) => crypto.getRandomValues(new Uint32Array(1))[0]! % limit;
