/*
 * Turns two text tables of Chinese region names into `CityCode` messages and sorts such messages
 * under index letters. The tables are parsed on each call, and the codes stay strings throughout.
 * For the index, a name's first character is compared by its pinyin with a row of boundary
 * characters, and the position found there selects the letter. Grouping relies on that letter
 * alone and keeps the given order within each group.
 */
import { create } from '@bufbuild/protobuf';
import { type CityCode, CityCodeSchema } from '@/api/schema/gen/track/v1/track_pb';

/** The mainland's provinces with their six-digit codes. */
const domestic = `
  110000 北京, 120000 天津, 130000 河北, 140000 山西, 150000 内蒙古, 210000 辽宁, 220000 吉林,
  230000 黑龙江, 310000 上海, 320000 江苏, 330000 浙江, 340000 安徽, 350000 福建, 360000 江西,
  370000 山东, 410000 河南, 420000 湖北, 430000 湖南, 440000 广东, 450000 广西, 460000 海南,
  500000 重庆, 510000 四川, 520000 贵州, 530000 云南, 540000 西藏, 610000 陕西, 620000 甘肃,
  630000 青海, 640000 宁夏, 650000 新疆`;

/** What lies beyond, mostly under the world's three-digit codes; some go by two names. */
const international = `
  446 澳门, 710000 台湾, 344 香港, 004 阿富汗, 008 阿尔巴尼亚, 010 南极洲, 012 阿尔及利亚,
  016 美属萨摩亚, 020 安道尔, 024 安哥拉, 028 安提瓜和巴布达, 031 阿塞拜疆, 032 阿根廷, 036 澳大利亚,
  040 奥地利, 044 巴哈马, 048 巴林, 050 孟加拉国, 051 亚美尼亚, 052 巴巴多斯, 056 比利时, 060 百慕大,
  064 不丹, 068 玻利维亚, 070 波斯尼亚和黑塞哥维那, 070 波黑, 072 博茨瓦纳, 076 巴西, 084 伯利兹,
  086 英属印度洋领地, 090 所罗门群岛, 096 文莱, 100 保加利亚, 104 缅甸, 108 布隆迪, 112 白俄罗斯,
  116 柬埔寨, 120 喀麦隆, 124 加拿大, 132 佛得角, 132 弗得角, 136 开曼群岛, 140 中非, 140 中非共和国,
  144 斯里兰卡, 148 乍得, 152 智利, 162 圣诞岛, 170 哥伦比亚, 174 科摩罗, 178 刚果（布）,
  180 刚果（金）, 184 库克群岛, 188 哥斯达黎加, 191 克罗地亚, 192 古巴, 196 塞浦路斯, 203 捷克,
  204 贝宁, 208 丹麦, 212 多米尼克, 214 多米尼加, 214 多米尼加共和国, 218 厄瓜多尔, 222 萨尔瓦多,
  226 赤道几内亚, 231 埃塞俄比亚, 231 埃塞尔比亚, 232 厄立特里亚, 233 爱沙尼亚, 234 法罗群岛, 242 斐济,
  246 芬兰, 248 奥兰群岛, 250 法国, 258 法属波利尼西亚, 260 法属南部和南极领地, 262 吉布提, 266 加蓬,
  268 格鲁吉亚, 270 冈比亚, 275 巴勒斯坦, 276 德国, 288 加纳, 292 直布罗陀, 296 基里巴斯, 300 希腊,
  304 格陵兰, 308 格林纳达, 316 关岛, 320 危地马拉, 324 几内亚, 328 圭亚那, 332 海地,
  334 赫德岛和麦克唐纳群岛, 336 梵蒂冈, 340 洪都拉斯, 348 匈牙利, 352 冰岛, 356 印度, 360 印度尼西亚,
  364 伊朗, 368 伊拉克, 372 爱尔兰, 376 以色列, 380 意大利, 383 科索沃, 384 科特迪瓦, 388 牙买加,
  392 日本, 398 哈萨克斯坦, 400 约旦, 404 肯尼亚, 408 朝鲜, 410 韩国, 414 科威特, 417 吉尔吉斯斯坦,
  418 老挝, 422 黎巴嫩, 426 莱索托, 428 拉脱维亚, 430 利比里亚, 434 利比亚, 438 列支敦士登, 440 立陶宛,
  442 卢森堡, 450 马达加斯加, 454 马拉维, 458 马来西亚, 462 马尔代夫, 466 马里, 470 马耳他,
  478 毛里塔尼亚, 480 毛里求斯, 484 墨西哥, 492 摩纳哥, 496 蒙古, 498 摩尔多瓦, 499 黑山,
  500 蒙特塞拉特, 504 摩洛哥, 508 莫桑比克, 512 阿曼, 516 纳米比亚, 520 瑙鲁, 524 尼泊尔, 528 荷兰,
  531 库拉索, 533 阿鲁巴, 534 荷属圣马丁, 540 新喀里多尼亚, 548 瓦努阿图, 554 新西兰, 558 尼加拉瓜,
  562 尼日尔, 566 尼日利亚, 570 纽埃, 574 诺福克岛, 578 挪威, 580 北马里亚纳群岛, 581 美国本土外小岛屿,
  583 密克罗尼西亚, 585 帕劳, 586 巴基斯坦, 591 巴拿马, 598 巴布亚新几内亚, 600 巴拉圭, 604 秘鲁,
  608 菲律宾, 616 波兰, 620 葡萄牙, 624 几内亚比绍, 626 东帝汶, 630 波多黎各, 634 卡塔尔, 642 罗马尼亚,
  643 俄罗斯, 646 卢旺达, 652 圣巴泰勒米, 659 圣基茨和尼维斯, 660 安圭拉, 662 圣卢西亚, 663 法属圣马丁,
  670 圣文森特和格林纳丁斯, 674 圣马力诺, 678 圣多美和普林西比, 682 沙特阿拉伯, 686 塞内加尔,
  688 塞尔维亚, 690 塞舌尔, 694 塞拉利昂, 702 新加坡, 703 斯洛伐克, 704 越南, 705 斯洛文尼亚,
  706 索马里, 710 南非, 716 津巴布韦, 724 西班牙, 728 南苏丹, 729 苏丹, 732 西撒哈拉, 740 苏里南,
  748 斯威士兰, 752 瑞典, 756 瑞士, 760 叙利亚, 762 塔吉克斯坦, 764 泰国, 768 多哥, 776 汤加,
  780 特立尼达和多巴哥, 784 阿联酋, 788 突尼斯, 792 土耳其, 795 土库曼斯坦, 796 特克斯和凯科斯群岛,
  798 图瓦卢, 800 乌干达, 804 乌克兰, 807 北马其顿, 818 埃及, 826 英国, 834 坦桑尼亚, 840 美国,
  854 布基纳法索, 858 乌拉圭, 860 乌兹别克斯坦, 862 委内瑞拉, 882 萨摩亚, 887 也门, 894 赞比亚`;

/**
 * An entry is a code, one space and a name. A comma with whitespace after it separates entries, so
 * a line break works like a space. Without `trim`, the first entry would start with the table's
 * line break and indentation, and its code would be wrong.
 */
const read = (table: string) =>
  table
    .trim()
    .split(/,\s+/)
    .map((entry) => {
      // A name must not contain a space, because anything after a second space is dropped. The
      // code isn't converted to a number, which would turn 004 into 4.
      const [adminCode, name] = entry.split(' ') as [string, string];
      return create(CityCodeSchema, { adminCode, name });
    });

/**
 * Each call returns a new array with new messages, so a caller's changes don't reach other
 * callers.
 */
export const domesticCityCodes = (): CityCode[] => read(domestic);
/**
 * Don't use the code alone as a key: 070, for example, occurs twice, with two different names.
 */
export const internationalCityCodes = (): CityCode[] => read(international);

/** One sound for each letter that a Chinese syllable can begin with: the first character that a dictionary lists there. */
const INITIALS = [...'阿八嚓哒妸发旮哈讥咔垃呣拏喔妑七呥仨他屲夕丫匝'];
/**
 * Each letter stands at the same index as its character in `INITIALS`, so the two must change
 * together. I, U and V are left out because no pinyin syllable begins with them.
 */
const LETTERS = [...'ABCDEFGHJKLMNOPQRSTWXYZ'];
/**
 * Compares characters by their pinyin. `INITIALS` must be in ascending order under this collator,
 * or the search for the last match finds the wrong letter.
 */
const bySound = new Intl.Collator('zh-Hans-CN-u-co-pinyin');

/** The letter under which a region stands in an index. */
export function regionIndexLetter(name: string): string {
  // Takes the first whole character, even one that needs two UTF-16 units. An empty name has none
  // and gets '#'.
  const [first = '#'] = name;
  // Its more common reading is another one.
  if (first === '重') return 'C';
  // The boundary characters can only place Chinese characters. One outside this range stands for
  // itself, so '1' stays '1' and 'a' becomes 'A'.
  if (first < '\u4e00' || first > '\u9fa5') return first.toUpperCase();
  // Finds the last boundary that doesn't sort after the character. For 日 (ri) that is 呥 at index
  // 16, and `LETTERS[16]` is 'R'. A character that sorts before 阿 gives the index -1, which has no
  // letter, so it falls back to 'A'.
  return LETTERS[INITIALS.findLastIndex((initial) => bySound.compare(initial, first) <= 0)] ?? 'A';
}

/** The entries under each letter, in the order of the letters. */
export function groupCityCodesByInitial(codes: readonly CityCode[]): Map<string, CityCode[]> {
  const groups = new Map<string, CityCode[]>();
  for (const code of codes) {
    const letter = regionIndexLetter(code.name);
    groups.set(letter, [...(groups.get(letter) ?? []), code]);
  }
  // A `Map` iterates in the order of insertion, so the sorted entries go into a new one. The keys
  // are unique, so the comparison needs no case for equal letters.
  return new Map([...groups].sort(([a], [b]) => (a < b ? -1 : 1)));
}
