import { texts } from '@/app/texts/texts';

export interface Sticker {
  id: number;
  /** The Chinese name. Messages contain this name even if the app is in another language. */
  name: string;
  englishName: string;
  picture: string;
}

export interface StickerGroup {
  /** Emoji are inserted into the text as a code such as [1003]. Stickers are sent as separate messages. */
  kind: 'emoji' | 'sticker';
  /** The icon of the group's tab in the sticker panel. */
  tab: string;
  items: Sticker[];
}

/**
 * All stickers, each with its Chinese name, its file name and its English name.
 *
 * Add new stickers only at the end of a group: ids are assigned in this order, and messages contain them.
 */
export const StickerTable: readonly StickerGroup[] = [
  {
    kind: 'emoji',
    tab: 'assets/chat/emoji/happy.svg',
    items: parseStickers(
      1001,
      'emoji',
      `晕 angel Dizzy, 生气 angry Angry, 微笑 blushing Smile, 酷 cool Cool, 哭 crying Crying,
       咒骂 cussing Swearing, 脸红 flushed Blushing, 开心 happy Happy, 爱心 hearteyes Heart Eyes,
       亲 kiss Kiss, 笑哭 laughingtears Tears of Joy, 大笑 laughing Laughing, 无语 meh Meh,
       出气 nosesteam Huffing, 委屈 sadtear Teary, 伤心 sad Sad, 震惊 shocked Shocked,
       傻 silly Silly, 睡觉 sleeping Sleeping, 吐 vomiting Sick`,
    ),
  },
  {
    kind: 'sticker',
    tab: 'assets/chat/stitch/stitch.svg',
    items: parseStickers(
      2001,
      'stitch',
      `出现 016 Hello, 冲 001 Let’s Go, 等等 002 Wait, 迷惑 003 Confused, 谢谢 015 Thanks,
       无语 004 Speechless, 凝视 005 Staring, 晚安 006 Good Night, 早安 007 Morning,
       吃惊 008 Surprised, 受挫 009 Down, 摇头 010 Nope, 点头 011 Yep, 同意 012 Agreed,
       搞定 013 Done, 吃奶 014 Milk Time`,
    ),
  },
  {
    kind: 'sticker',
    tab: 'assets/chat/face/face.svg',
    items: parseStickers(
      3001,
      'face',
      `花心 001 Smitten, 媚眼 002 Wink, 焦急 003 Anxious, 口水 004 Drooling, 受惊 005 Startled,
       痴汉 006 Gawking, 开心 007 Happy, 尴尬 008 Awkward, 汗颜 009 Sweating, 大哭 010 Sobbing,
       要哭了 011 Near Tears, 坏笑 012 Smirk, 鄙视 013 Disdain, 鄙视 014 Side-Eye,
       心心眼 015 Heart Eyes, 懂了 016 Got It, 不会吧 017 No Way, 墨镜 018 Shades, 流泪 019 Tears,
       骂人 020 Swearing, 受伤 021 Hurt, 吐舌 022 Tongue Out, 天啊 023 OMG, 怒 024 Furious,
       害羞 025 Shy, 爱了 026 Love It`,
    ),
  },
];

export const StickerIndex: ReadonlyMap<string, Sticker> = new Map(
  StickerTable.flatMap(({ items }) => items).map((sticker) => [String(sticker.id), sticker]),
);

/** Finds the sticker for a code such as "[1003]". */
export const stickerOfCode = (code: string) => StickerIndex.get(code.slice(1, -1));

/** The sticker's name in the app's language. */
export const stickerLabel = ({ name, englishName }: Sticker) =>
  texts.language === 'zh' ? name : englishName;

/** Parses a list such as "晕 angel Dizzy, 生气 angry Angry", and numbers the stickers from `firstId`. */
function parseStickers(firstId: number, folder: string, list: string): Sticker[] {
  return list.split(/,\s+/).map((item, index) => {
    const [name = '', file, ...english] = item.split(' ');
    const picture = `assets/chat/${folder}/${file}.gif`;
    return { id: firstId + index, name, englishName: english.join(' '), picture };
  });
}
