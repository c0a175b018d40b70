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

/** Names and files in the order of their numbers; other clients know the stickers by the same ones. */
function group(kind: StickerGroup['kind'], folder: string, tab: string, first: number, items: string) {
  return {
    kind,
    tab: `assets/chat/${folder}/${tab}`,
    items: items.split(' ').map((item, index) => {
      const [name = '', file] = item.split(':');
      return { id: first + index, name, picture: `assets/chat/${folder}/${file}.gif` };
    }),
  };
}

const faces =
  '花心 媚眼 焦急 口水 受惊 痴汉 开心 尴尬 汗颜 大哭 要哭了 坏笑 鄙视 鄙视 心心眼 懂了 不会吧 墨镜 流泪 骂人 受伤 吐舌 天啊 怒 害羞 爱了';

export const StickerTable: readonly StickerGroup[] = [
  group(
    'emoji',
    'emoji',
    'happy.png',
    1001,
    '晕:angel 生气:angry 微笑:blushing 酷:cool 哭:crying 咒骂:cussing 脸红:flushed 开心:happy 爱心:hearteyes 亲:kiss 笑哭:laughingtears 大笑:laughing 无语:meh 出气:nosesteam 委屈:sadtear 伤心:sad 震惊:shocked 傻:silly 睡觉:sleeping 吐:vomiting',
  ),
  group(
    'sticker',
    'stitch',
    'stitch.png',
    2001,
    '出现:016 冲:001 等等:002 迷惑:003 谢谢:015 无语:004 凝视:005 晚安:006 早安:007 吃惊:008 受挫:009 摇头:010 点头:011 同意:012 搞定:013 吃奶:014',
  ),
  group(
    'sticker',
    'face',
    'face.png',
    3001,
    faces
      .split(' ')
      .map((name, index) => `${name}:${String(index + 1).padStart(3, '0')}`)
      .join(' '),
  ),
];

/** Every sticker by its number as texts carry it: "1003" for the code "[1003]". */
export const StickerIndex: ReadonlyMap<string, Sticker> = new Map(
  StickerTable.flatMap(({ items }) => items).map((sticker) => [String(sticker.id), sticker]),
);

/** The sticker of a code such as "[1003]". */
export const stickerOfCode = (code: string) => StickerIndex.get(code.slice(1, -1));
