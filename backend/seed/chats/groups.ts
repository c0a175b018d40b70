import { photo, video } from './contents';
import type { SeedMessage } from './SeedChat';

export interface SeedGroup {
  name: string;
  /** Name of a file in photos/. */
  logo: string;
  /** Nicknames of the members after the two demo accounts. */
  members: string[];
  minutesAgo: number;
  unread: number;
  /** Each message begins with the index of its sender. The two demo accounts are 0 and 1. */
  messages: [
    sender: number,
    content: SeedMessage['content'],
    state?: Omit<SeedMessage, 'content' | 'isMine'>,
  ][];
}

export const groups: SeedGroup[] = [
  {
    name: '周末徒步小队 Weekend Hikers',
    logo: 'autumn-hills',
    members: ['林屿', '阿澈', '两只傻狗的爹', 'Ethan', 'Kevin Tan'],
    minutesAgo: 70,
    unread: 2,
    messages: [
      [2, '周日的路线定了：溪谷环线，全程十一公里'],
      [5, 'How steep is it? My knee is still complaining.'],
      [2, '前三公里有点陡，后面很平缓'],
      [0, '我开车，还能坐三个人'],
      [4, photo('forest-brook', 1600, 1065)],
      [4, '上周刚去过，溪水特别清'],
      [1, 'Can I get a ride from the station?'],
      [0, 'Sure, 8:15 at the north exit.'],
      [3, '北出口就是人民路12号那个，旁边有家包子铺'],
      [6, 'Wrong exit again', { isRecalled: true }],
      [6, 'I bring snacks. Any allergies?', { quotes: 3 }],
      [3, '记得带垃圾袋'],
      [5, video('brook', 9)],
      [2, '同意👍'],
      [2, '天气预报说晴，18度，完美'],
    ],
  },
  {
    name: '桌游之夜',
    logo: 'wall-clock',
    members: ['Marco', '豆子', '顾夏', 'Theo'],
    minutesAgo: 60 * 31,
    unread: 0,
    messages: [
      [2, 'Thursday, half past seven. Who is in?'],
      [3, '我！带一个新人可以吗'],
      [4, '新人负责输'],
      [5, 'I call the comfortable chair.'],
      [0, '我带零食'],
      [1, '那我带骰子和好心情'],
    ],
  },
];
