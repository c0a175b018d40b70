import { PostReplyPerm, PostStatus, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import type { Post } from '../../posts/posts';

export interface OwnPost {
  hoursAgo: number;
  text: string;
  /** Photographs, or "video:NAME". */
  pictures: string[];
  more?: Partial<Post>;
  /** How many people comment on it; a few do unless this says otherwise. */
  comments?: number;
}

/** What both demo accounts have posted: every form that a post can have, and every state that it can be in. */
export const ownPosts: OwnPost[] = [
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
