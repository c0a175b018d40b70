/*
 * Holds the conversations that the seeder posts, with small builders for photo, sticker and place
 * contents. Ages count back in minutes from the moment of seeding, and lines run from the oldest
 * to the newest. Positions carry meaning: the first nickname in `with` belongs to the first demo
 * account, and the number before a group line is an index into the member list that the seeder
 * puts together. Plain strings become text messages later, whereas objects are posted as they
 * stand. The builders run while the module loads, since the chats are constants.
 */
import type { JsonObject } from '@bufbuild/protobuf';
import { seedBucket } from '../media';
import { webAddress } from '../settings';

/** One line of a chat. The partner's stand as they are; the account owner's begin with ">" or are `mine`. */
export type Line = string | JsonObject | { mine: JsonObject };

/**
 * `with` is needed for the chats with people only. For the chat between the demo accounts and for
 * the system channels the seeder passes the partner itself. `minutesAgo` dates the last line, and
 * each line before it is two minutes older, so a long chat reaches further back than its number
 * says.
 */
export interface SeedChat {
  /** Nickname of the partner: one for each demo account, so that nobody tells two friends the same. */
  with?: [string, string];
  /** When its last message came. */
  minutesAgo: number;
  /** How many of the last lines the owner hasn't seen. */
  unread?: number;
  /**
   * Changes the owner's view of the chat, not the partner's.
   */
  stick?: boolean;
  /**
   * Also for the owner alone. When left out, the key is missing from the change to the view
   * instead of being set to false.
   */
  mute?: boolean;
  /**
   * Must hold at least `unread` lines, because the owner's read position is the count minus
   * `unread`: four lines with three unread give 1, and fewer lines than that would make it
   * negative.
   */
  lines: Line[];
}

/**
 * The size is written by hand and nothing here opens the file, so a replaced picture needs new
 * numbers: 1065 by 1600 stands for an upright one. The web address is read when this module loads,
 * so a later change of that setting doesn't reach the seeded photos. Unlike these full addresses,
 * the group's logo is kept as a path in the bucket, and the channel service makes its address for
 * each caller.
 */
const photo = (file: string, width: number, height: number): JsonObject => ({
  type: 13,
  image: { width, height, url: `${webAddress.approved}/${seedBucket}/photos/${file}` },
});
/**
 * Number and word go into the message unchanged. Nothing here checks that they belong together, so
 * copy both from a sticker that exists.
 */
const sticker = (index: number, data: string): JsonObject => ({ type: 12, emoji: { index, data } });
/**
 * Takes the longitude before the latitude, as in 121.1962, 31.0971. Swapped, the latitude would be
 * 121, beyond the limit of 90 degrees, and the types wouldn't catch it because both are numbers.
 */
const place = (name: string, address: string, lng: number, lat: number): JsonObject => ({
  type: 16,
  location: { lng, lat, name, address },
});

/** With people. */
export const personChats: SeedChat[] = [
  {
    with: ['阿澈', '沈知行'],
    minutesAgo: 8,
    unread: 2,
    stick: true,
    lines: [
      '周六那条山路我走过一次',
      photo('mountain-path.jpg', 1600, 1200),
      '> 这个角度绝了，就在这儿合影',
      sticker(2014, '同意'),
      '> 要带什么？',
      '水、外套，还有好心情',
      { mine: place('半山茶室', '佘山西麓步道入口旁', 121.1962, 31.0971) },
      '> 好，七点在这儿碰头',
      '没问题',
      '周六爬山还去吗？我带咖啡',
    ],
  },
  {
    with: ['Ethan', 'Theo'],
    minutesAgo: 26,
    unread: 1,
    lines: [
      '> Hey! Your photo from the estuary is amazing',
      'Thanks! Got up at five for that light.',
      photo('estuary-bridge.jpg', 1600, 900),
      '> Worth it. Do you shoot film or digital?',
      'Film on weekends, phone the rest of the week. You?',
      '> Phone only, but I’d love to learn',
      'Then come along on Sunday, I have a spare camera.',
    ],
  },
  {
    with: ['林屿', '顾夏'],
    minutesAgo: 44,
    unread: 3,
    lines: [
      '> 你家附近那家面馆叫什么来着',
      '巷口老陈，牛肉面加蛋',
      '> 记下了，周三过去试试',
      '去之前告诉我，我也想吃',
      photo('fig-bowl.jpg', 1600, 1082),
      '今天的下午茶，馋不馋',
    ],
  },
  {
    with: ['Marco', 'Kevin Tan'],
    minutesAgo: 150,
    lines: [
      'Are you coming to the board game night?',
      '> Which day?',
      'Thursday, half past seven. We are six so far.',
      '> Count me in. Shall I bring snacks?',
      'Always yes to snacks.',
      sticker(3007, '开心'),
      '> See you Thursday!',
    ],
  },
  {
    with: ['江北', '波波不是奶茶'],
    minutesAgo: 330,
    lines: [
      '明天早上还跑步吗？',
      '> 跑，六点半湖边见',
      '你上次说的六点半，结果七点才到',
      '> 这次一定准时[1010]',
      '> 好，那就明天见',
    ],
  },
  {
    with: ['两只傻狗的爹', '阿柒'],
    minutesAgo: 60 * 20,
    unread: 3,
    mute: true,
    lines: [
      '两个小家伙今天第一次看到雪',
      photo('spaniels.jpg', 1065, 1600),
      '左边那只吓得不敢下地',
      '右边那只已经把我的手套埋了',
    ],
  },
  {
    with: ['Leo', 'Zed'],
    minutesAgo: 60 * 27,
    lines: [
      '> Did you finish the painting?',
      'Almost. I keep changing the sky.',
      photo('paint-brushes.jpg', 1365, 1074),
      '> The sky is the best part!',
      'You are too kind. I’ll show you when it’s dry.',
    ],
  },
  {
    with: ['砚秋', '任然'],
    minutesAgo: 60 * 50,
    lines: [
      '你好，看到你也喜欢观鸟',
      '> 你好呀！最近在哪儿看？',
      '湿地公园，早上八点前最好',
      photo('nuthatch.jpg', 1600, 900),
      '> 哇，普通䴓！我还没拍到过',
      '下次叫上你',
    ],
  },
  {
    with: ['Haru', 'Luca'],
    minutesAgo: 60 * 24 * 4,
    lines: [
      'Hi, I just moved here. Any café you would recommend for working?',
      '> Try the one behind the old library, quiet until noon.',
      'Perfect, thank you!',
    ],
  },
  {
    with: ['小满', '阑珊'],
    minutesAgo: 60 * 24 * 9,
    lines: ['> 那天的音乐会你去了吗？', '去了，后半场特别好', '> 可惜我加班', '他们十月还来，到时候一起'],
  },
];

/** Between the two demo accounts: with a window for each, people can write to themselves. */
export const pairChat: SeedChat = {
  minutesAgo: 18,
  lines: ['> 你那边信号好了吗？', '好了，刚换了路由器', '> 那就试试能不能收到这条', '收到啦'],
};

/** From the product itself, by channel. */
export const systemChats: Record<string, SeedChat> = {
  QUON_PUSH_CALL: {
    minutesAgo: 60 * 24,
    lines: [
      {
        type: 21,
        operation: {
          image: 'call_start',
          title: '极速呼唤',
          content: '让附近的人马上看到你，1小时内最多可收到上百个回应。',
          buttonDesc: '去看看',
          buttonLink: 'quonapp://setting/spark',
        },
      },
    ],
  },
  QUON_ADMIN: {
    minutesAgo: 60 * 24 * 3,
    lines: [
      '欢迎来到 Quon！完善资料、通过真人认证，更容易被附近的人看到。<uri=quonapp://setting/edit>去完善资料</uri>',
      '安全提醒：不要向陌生人转账，也不要透露验证码。遇到可疑的人，请在对方主页选择“举报”。',
    ],
  },
  'quon-43': { minutesAgo: 60 * 24 * 3 + 30, lines: ['你的头像已通过审核'] },
};

/** A group of the demo accounts and some characters. Each line begins with the place of its writer. */
export const groupChat = {
  name: '周末徒步小队 Weekend Hikers',
  logo: `${seedBucket}/photos/autumn-hills.jpg`,
  minutesAgo: 70,
  unread: 2,
  lines: [
    [2, '周日的路线定了：溪谷环线，全程十一公里'],
    [3, 'How steep is it? My knee is still complaining.'],
    [2, '前三公里有点陡，后面很平缓'],
    [0, '我开车，还能坐三个人'],
    [4, photo('forest-brook.jpg', 1600, 1065)],
    [4, '上周刚去过，溪水特别清'],
    [1, 'Can I get a ride from the station?'],
    [0, 'Sure, 8:15 at the north exit.'],
    [3, '记得带垃圾袋'],
    [2, '天气预报说晴，18度，完美'],
  ] as [writer: number, content: string | JsonObject][],
};
