export interface Sticker {
  id: number;
  name: string;
  picture: string;
}

export interface StickerGroup {
  /** Emoji are typed into a text as their code; stickers are messages of their own. */
  kind: 'emoji' | 'sticker';
  tab: string;
  items: Sticker[];
}

/**
 * Other clients know the stickers by the same numbers, which follow from their order: a new one goes to the end of
 * its group.
 */
export const StickerTable: readonly StickerGroup[] = [
  {
    kind: 'emoji',
    tab: 'assets/chat/emoji/happy.svg',
    items: numbered(
      1001,
      'emoji',
      `晕 angel, 生气 angry, 微笑 blushing, 酷 cool, 哭 crying, 咒骂 cussing, 脸红 flushed, 开心 happy,
       爱心 hearteyes, 亲 kiss, 笑哭 laughingtears, 大笑 laughing, 无语 meh, 出气 nosesteam, 委屈 sadtear,
       伤心 sad, 震惊 shocked, 傻 silly, 睡觉 sleeping, 吐 vomiting`,
    ),
  },
  {
    kind: 'sticker',
    tab: 'assets/chat/stitch/stitch.svg',
    items: numbered(
      2001,
      'stitch',
      `出现 016, 冲 001, 等等 002, 迷惑 003, 谢谢 015, 无语 004, 凝视 005, 晚安 006, 早安 007, 吃惊 008,
       受挫 009, 摇头 010, 点头 011, 同意 012, 搞定 013, 吃奶 014`,
    ),
  },
  {
    kind: 'sticker',
    tab: 'assets/chat/face/face.svg',
    items: numbered(
      3001,
      'face',
      `花心 001, 媚眼 002, 焦急 003, 口水 004, 受惊 005, 痴汉 006, 开心 007, 尴尬 008, 汗颜 009, 大哭 010,
       要哭了 011, 坏笑 012, 鄙视 013, 鄙视 014, 心心眼 015, 懂了 016, 不会吧 017, 墨镜 018, 流泪 019, 骂人 020,
       受伤 021, 吐舌 022, 天啊 023, 怒 024, 害羞 025, 爱了 026`,
    ),
  },
];

/** Every sticker by its number as texts carry it: "1003" for the code "[1003]". */
export const StickerIndex: ReadonlyMap<string, Sticker> = new Map(
  StickerTable.flatMap(({ items }) => items).map((sticker) => [String(sticker.id), sticker]),
);

/** The sticker of a code such as "[1003]". */
export const stickerOfCode = (code: string) => StickerIndex.get(code.slice(1, -1));

function numbered(first: number, folder: string, names: string): Sticker[] {
  return names.split(/,\s+/).map((item, index) => {
    const [name = '', file] = item.split(' ');
    return { id: first + index, name, picture: `assets/chat/${folder}/${file}.gif` };
  });
}
