/*
 * Holds the demo's group chats as plain data, which `seedChats` writes one after another. Each
 * message names its sender by nickname, and `writeGroup` looks up the uids, so everyone named here
 * must have been created by then. The times count back from the age of the last message.
 */
import { type Content, photo, video } from './contents';
import type { MessageDetails } from './SeedChat';

export interface SeedGroup {
  name: string;
  /** Name of a file in photos/. */
  logo: string;
  /** Nicknames. 木野 and 南风 are the demo accounts. */
  members: string[];
  minutesAgo: number;
  /**
   * Applies to each member alike: with 15 messages and 2 unread, everyone has read up to the 13th.
   */
  unread: number;
  /**
   * A quote must repeat the content of an earlier message exactly, or seeding stops with an error.
   */
  messages: [sender: string, content: Content, details?: MessageDetails][];
}

export const groups: SeedGroup[] = [
  {
    name: '周末徒步小队 Weekend Hikers',
    logo: 'autumn-hills',
    members: ['木野', '南风', '林屿', '阿澈', '两只傻狗的爹', 'Ethan', 'Kevin Tan'],
    minutesAgo: 70,
    unread: 2,
    messages: [
      ['林屿', '周日的路线定了：溪谷环线，全程十一公里'],
      ['Ethan', 'How steep is it? My knee is still complaining.'],
      ['林屿', '前三公里有点陡，后面很平缓'],
      ['木野', '我开车，还能坐三个人'],
      ['两只傻狗的爹', photo('forest-brook', 1600, 1065)],
      ['两只傻狗的爹', '上周刚去过，溪水特别清'],
      ['南风', 'Can I get a ride from the station?'],
      ['木野', 'Sure, 8:15 at the north exit.'],
      ['阿澈', '北出口就是人民路12号那个，旁边有家包子铺'],
      ['Kevin Tan', 'Wrong exit again', { isRecalled: true }],
      ['Kevin Tan', 'I bring snacks. Any allergies?', { quotes: 'Sure, 8:15 at the north exit.' }],
      ['阿澈', '记得带垃圾袋'],
      ['Ethan', video('brook', 9)],
      ['林屿', '同意👍'],
      ['林屿', '天气预报说晴，18度，完美'],
    ],
  },
  {
    name: '桌游之夜',
    logo: 'wall-clock',
    members: ['木野', '南风', 'Marco', '豆子', '顾夏', 'Theo'],
    minutesAgo: 60 * 31,
    unread: 0,
    messages: [
      ['Marco', 'Thursday, half past seven. Who is in?'],
      ['豆子', '我！带一个新人可以吗'],
      ['顾夏', '新人负责输'],
      ['Theo', 'I call the comfortable chair.'],
      ['木野', '我带零食'],
      ['南风', '那我带骰子和好心情'],
    ],
  },
];
