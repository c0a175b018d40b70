/*
 * Supplies the texts with which simulated users write and comment about places. For a post,
 * `checkInTextsFor` puts the texts of the place's category before those for any place, so a
 * category without its own texts still has some. Comments don't depend on the category. The two
 * languages aren't translations of each other and can have lists of different lengths, so an index
 * in one means nothing in the other.
 */
import { PlaceCategory } from '@/api/schema/gen/club/v1/club_pb';
import type { Language } from '../formatting';

/** Texts of sample posts or comments, which the simulated users write about places. */
type Texts = Record<Language, string[]>;

/**
 * Added to the texts of every category, so each must suit a bar as well as a bath or a hotel. They
 * are all that a category without an entry below has, so neither list should be empty.
 */
const textsForAnyPlace: Texts = {
  zh: [
    '路过三次，今天终于进来了。',
    '店主记得我上次坐哪儿。',
    '带朋友来，朋友不想走。',
    '下次还坐这个位置。',
  ],
  en: [
    'Third time this week. No regrets.',
    'Brought a friend, lost him to the corner seat.',
    'They remembered my name.',
    'Exactly as loud as I like it.',
  ],
};

/**
 * An entry needs both languages, but not equally many texts: a bath gets 3 + 4 = 7 in Chinese and
 * 2 + 4 = 6 in English. The lookup knows only the category, so a text must suit every place in it.
 */
const textsByCategory: Partial<Record<PlaceCategory, Texts>> = {
  [PlaceCategory.BAR]: {
    zh: [
      '本来只喝一杯，结果听完了整张B面。',
      '真的让我挑了下一张唱片，对不起周五在场的各位。',
      '坐在音箱旁边，B面更好听。',
    ],
    en: [
      'Came for one glass, stayed for the whole B-side.',
      'They let me pick the next record. Sorry to everyone who was here on Friday.',
      'Table by the speaker, side two of anything.',
    ],
  },
  [PlaceCategory.LEISURE]: {
    zh: ['本来只想坐十分钟。', '豆袋赢了，我输了两个小时和一班车。', '一个人坐也不尴尬。'],
    en: [
      'Only meant to stay for ten minutes.',
      'The bean bag won. I lost two hours and a bus.',
      'Good coffee, better eavesdropping.',
    ],
  },
  [PlaceCategory.BATH]: {
    zh: ['泡完觉得人类还有希望。', '冷水池：三秒，创纪录。', '安静得能听见自己放松。'],
    en: ['Cold plunge: three seconds, personal best.', 'I left my shoulders in the hot pool.'],
  },
  [PlaceCategory.CULTURE]: {
    zh: ['看了一下午，只懂了一半，很满意。', '展签比展品还好看。', '买了一张不会听的唱片。'],
    en: ['Understood half of it. Very happy.', 'Bought a record I have no player for.'],
  },
  [PlaceCategory.OUTDOOR]: {
    zh: ['手没劲了，心情很好。', '教练说我进步了，手臂没这么说。', '六点到的，太阳六点零五分到。'],
    en: ['My arms have resigned.', 'The coach says I improved. My back disagrees.'],
  },
  [PlaceCategory.LODGING]: {
    zh: ['被鸟叫醒，不用付小费。', '早饭的粥可以续三次，别问我怎么知道。'],
    en: ['Woken by birds, free of charge.', 'Breakfast alone is worth the train.'],
  },
  [PlaceCategory.HEALTH]: {
    zh: ['师傅按了一下，我说了三句实话。', '走进来的是我，走出去的是另一个人。'],
    en: ['Two centimetres taller, I swear.', 'He found the knot. He named it.'],
  },
};

/** Texts of posts about a place in this category. */
export const checkInTextsFor = (category: PlaceCategory): Texts => ({
  zh: [...(textsByCategory[category]?.zh ?? []), ...textsForAnyPlace.zh],
  en: [...(textsByCategory[category]?.en ?? []), ...textsForAnyPlace.en],
});

/** Comments on posts about places. */
export const checkInComments: Texts = {
  zh: [
    '周末人多吗？',
    '要预约吗？',
    '一个人去合适吗',
    '我就住楼上，居然没进去过。',
    '上次去排了四十分钟',
    '下次叫上我',
    '老板还养着那只猫吗？',
    '几点关门？',
  ],
  en: [
    'Is it packed at weekends?',
    'Do you have to book?',
    'I live upstairs and have never been in.',
    'Queued for forty minutes last time. Worth it.',
    'Take me along next time',
    'How late are they open?',
  ],
};
