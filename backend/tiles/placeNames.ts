/*
 * Turns compact lists of Chinese and English name pairs into arrays for labeling the invented
 * street map. Callers pick an entry by a pseudo-random number or a wrapped index, both of which
 * depend on the length of the list. Adding, removing or reordering names therefore renames places
 * across the map.
 */
import type { Language } from '../formatting';

type Name = Record<Language, string>;

/**
 * Commas separate entries, so no name may contain one, and a trailing comma would add an empty
 * name.
 */
const parseNames = (text: string): Name[] =>
  text
    .trim()
    .split(/\s*,\s*/)
    .map((entry) => {
      // The first space ends the Chinese name, and the rest is English: "青石路 Greenstone Rd" gives
      // "青石路" and "Greenstone Rd".
      const [zh = '', ...en] = entry.split(' ');
      return { zh, en: en.join(' ') };
    });

/**
 * Each of these 25 themes names two parks, such as "Plum Park" and "Plum Green", which makes 50
 * park names.
 */
const themes = parseNames(`
  梅 Plum, 竹 Bamboo, 松 Pine, 枫 Maple, 桂 Laurel, 柳 Willow, 杏 Apricot, 桃 Peach, 兰 Orchid, 荷 Lotus, 茶 Tea,
  月 Moon, 云 Cloud, 鹤 Crane, 鹿 Deer, 溪 Creek, 泉 Spring, 石 Stone, 雨 Rain, 灯 Lantern, 猫 Cat, 鹭 Egret, 湖 Lake,
  鹰 Eagle, 银杏 Ginkgo`);

/** Invented names for streets, parks and quarters. They repeat every few kilometers. */
export const placeNames = {
  roads: parseNames(`
    滨江大道 Riverside Ave, 青石路 Greenstone Rd, 长乐路 Changle Rd, 望湖路 Lakeview Rd, 学院路 College Rd,
    南山路 South Hill Rd, 北岸路 North Bank Rd, 花园路 Garden Rd, 中山路 Zhongshan Rd, 云栖路 Cloud Rest Rd`),
  streets: parseNames(`
    梧桐里 Sycamore Ln, 桂花街 Osmanthus St, 竹影巷 Bamboo Ln, 枫林路 Maple Rd, 河坊街 Canal St,
    钟楼街 Bell Tower St, 白鹭巷 Egret Ln, 春晓路 Spring Rd, 松风路 Pine Wind Rd, 茶市街 Tea Market St,
    书院巷 Academy Ln, 石桥路 Stone Bridge Rd, 杏花弄 Apricot Ln, 月光街 Moonlight St, 旧城根 Old Wall St`),
  lanes: parseNames(`
    一人弄 Narrow Ln, 灯笼巷 Lantern Ln, 井边巷 Well Ln, 猫儿弄 Cat Ln, 晒布场 Drying Yard,
    面馆巷 Noodle Ln, 花窗里 Lattice Ln, 雨伞弄 Umbrella Ln, 青团巷 Rice Cake Ln, 渡口巷 Ferry Ln`),
  quarters: parseNames(`
    东湖 East Lake, 南门 South Gate, 老码头 Old Pier, 西桥 West Bridge, 北苑 North Court, 钟楼 Bell Tower,
    新街口 New Cross, 柳岸 Willow Bank, 三里亭 Three Mile, 茶山 Tea Hill, 渔村 Fishing Village, 大树下 Great Tree`),
  // Enough names that no park's name appears twice on a phone's screen.
  parks: [
    ...themes.map(({ zh, en }) => ({ zh: `${zh}林公园`, en: `${en} Park` })),
    ...themes.map(({ zh, en }) => ({ zh: `${zh}园`, en: `${en} Green` })).reverse(),
  ],
  rivers: parseNames('清河 Clear River, 柳溪 Willow Creek, 白水江 White River, 月亮河 Moon River'),
};
