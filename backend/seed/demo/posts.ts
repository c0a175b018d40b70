/*
 * Holds the hand-written posts of the two demo accounts as plain data, sorted from newest to
 * oldest. Each entry gives its age in hours instead of a date, so the posts look recent whenever
 * the data is seeded. The seeding code takes the two lists by position: the first belongs to the
 * first seeded person, the second to the second. seedOwnPosts then turns each entry into a
 * published post and adds likes and comments according to its age, status and comment count.
 */
import { PostReplyPerm, PostStatus, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import type { Post } from '../../posts/posts';

export interface OwnPost {
  /**
   * Subtracted from the clock at seeding time. It also limits how long after publication the
   * random likes and comments may fall, so that none lies in the future.
   */
  hoursAgo: number;
  text: string;
  /** Names of files in photos/, or "video:NAME". */
  pictures: string[];
  /**
   * Spread over the finished post last, so a field given here wins over the default or derived
   * value. With PRIVATE visibility or a status other than NORMAL, the post gets no reactions at
   * all, whatever `comments` says.
   */
  more?: Partial<Post>;
  /** Number of comments. By default, there are a few. */
  comments?: number;
}

/**
 * The 60 comments of the first entry exceed MAX_RANDOM_COMMENTS (20), so this post gets the long
 * discussion. The FOR_SELF entry has to say `comments: 0`, because leaving the number out would
 * give it four comments.
 */
const muye: OwnPost[] = [
  {
    hoursAgo: 3,
    text: '第二次走这条路，第一次带咖啡。@阿澈 背的炉子，所以风景归他。#周末徒步 ',
    pictures: [
      'mountain-path',
      'autumn-hills',
      'sunset-hill',
      'forest-brook',
      'limestone-ridge',
      'larch-slope',
      'snowy-peaks',
      'narrow-path',
      'first-light',
    ],
    comments: 60,
  },
  { hoursAgo: 20, text: '今晚的溪水，声音开大。', pictures: ['video:brook'] },
  {
    hoursAgo: 31,
    text: 'Four photos, one dog, zero cooperation.',
    pictures: ['spaniels', 'spaniel-on-watch', 'spaniel-waiting', 'ginger-cat'],
  },
  { hoursAgo: 52, text: '有人一起吃夜宵吗？我只提问，不减肥。', pictures: [] },
  { hoursAgo: 75, text: '无花果熟了，分你一半。', pictures: ['fig-bowl', 'half-a-fig'] },
  {
    hoursAgo: 98,
    text: '只给自己看的一张：今天很累，但天很好。',
    pictures: ['milky-way-sea'],
    more: { visible: PostVisible.PRIVATE },
  },
  {
    hoursAgo: 120,
    text: '给关注我的人：下个月换工作啦。',
    pictures: ['espresso'],
    more: { visible: PostVisible.ONLY_FOLLOWERS },
  },
  {
    hoursAgo: 150,
    text: 'Six brushes, one idea. No comments please, I know.',
    pictures: ['paint-brushes', 'blue-brush', 'dahlia', 'dandelions', 'dandelion-close', 'dragonfly'],
    more: { replyPerm: PostReplyPerm.FOR_SELF },
    comments: 0,
  },
  {
    hoursAgo: 200,
    text: '这条没有通过审核，可能是我标题起得太大了。',
    pictures: ['rocket-launch'],
    more: { status: PostStatus.SENSITIVE },
    comments: 0,
  },
  {
    hoursAgo: 260,
    text: '大桥下午四点的影子，五张都不够。',
    pictures: ['estuary-bridge', 'bridge-cables', 'summer-palace', 'wall-clock', 'ten-past-ten'],
    more: { freeDownload: false },
  },
  { hoursAgo: 330, text: 'Over the pass. Wind included.', pictures: ['video:over-the-pass'] },
  { hoursAgo: 420, text: '木头小鸟上岗第一天。', pictures: ['toy-bird', 'toy-bird-close', 'wall-clock'] },
  { hoursAgo: 540, text: '周五。', pictures: ['drum-and-wine', 'djembe', 'wine-table'] },
  {
    hoursAgo: 700,
    text: 'The bird stayed. I held my breath for it.',
    pictures: ['nuthatch', 'nuthatch-close'],
  },
];

/**
 * The largest count here is 12, which stays below the limit of 20, so these posts get only
 * randomly picked comments and no long discussion.
 */
const nanfeng: OwnPost[] = [
  {
    hoursAgo: 5,
    text: '画桌整理到一半，发现九样东西都想画。#插画 ',
    pictures: [
      'blue-brush',
      'toy-bird',
      'dahlia',
      'wall-clock',
      'half-a-fig',
      'dragonfly',
      'espresso',
      'cat-and-yarn',
      'paint-brushes',
    ],
    comments: 12,
  },
  { hoursAgo: 26, text: '今晚不画了，看水。', pictures: ['video:night-tide'] },
  {
    hoursAgo: 40,
    text: 'Four models today. None of them held still.',
    pictures: ['butterfly', 'bee-on-aster', 'kingfisher', 'squirrel'],
  },
  { hoursAgo: 61, text: '茶泡多了，楼下有人要喝吗？', pictures: [] },
  { hoursAgo: 83, text: '客户要“有食欲的橙色”。', pictures: ['pizza', 'skewers'] },
  {
    hoursAgo: 104,
    text: '画废的第十一张，先留着。',
    pictures: ['blue-brush'],
    more: { visible: PostVisible.PRIVATE },
  },
  {
    hoursAgo: 131,
    text: '给关注我的人：下个月有个小展。',
    pictures: ['paint-brushes'],
    more: { visible: PostVisible.ONLY_FOLLOWERS },
  },
  {
    hoursAgo: 160,
    text: 'Six birds, one sketchbook. They take no feedback, and neither do I.',
    pictures: ['heron', 'spoonbills', 'swans', 'nuthatch', 'kingfisher', 'hens'],
    more: { replyPerm: PostReplyPerm.FOR_SELF },
    comments: 0,
  },
  {
    hoursAgo: 210,
    text: '这张没有通过审核，我也没看懂它哪里敏感。',
    pictures: ['summer-festival'],
    more: { status: PostStatus.SENSITIVE },
    comments: 0,
  },
  {
    hoursAgo: 275,
    text: '写生回来，五张里挑不出最好的。',
    pictures: ['summer-palace', 'forest-brook', 'dandelion-close', 'autumn-hills', 'first-light'],
    more: { freeDownload: false },
  },
  { hoursAgo: 345, text: 'The sun did all the work.', pictures: ['video:sundown'] },
  { hoursAgo: 440, text: '新室友很会缠线。', pictures: ['kitten', 'cat-and-yarn', 'ginger-cat'] },
  {
    hoursAgo: 560,
    text: '画室隔壁是排练室，节奏感是被迫的。',
    pictures: ['drum-kit', 'djembe', 'bata-drums'],
  },
  { hoursAgo: 720, text: 'Still life, eaten afterwards.', pictures: ['fig-bowl', 'half-a-fig'] },
];

/** The posts of each demo account: every kind of post, in every state. */
export const ownPosts = [muye, nanfeng];
