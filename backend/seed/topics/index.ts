/*
 * Gathers the topic objects of the sibling modules into one array and adds two more pools of short
 * texts, all of it plain data built when the module loads. Topics hold posts and comments,
 * snapshots tie a few words to a choice of pictures, and answers stand alone. Texts are split into
 * zh and en, but the two lists of an entry are independent: the first snapshot has two Chinese
 * texts and one English text, and answers has eight against seven. An index into one language
 * therefore doesn't fit the other.
 */
import { albums } from './albums';
import { thoughts, travel, work } from './city';
import { evenings, kitchen, pets } from './home';
import { gardens, mountains, sea } from './outdoors';
import type { Topic } from './topic';

export type { TopicTexts } from './topic';

/**
 * A new topic has to be imported and listed here, because the modules don't register themselves.
 * The entries are the imported objects, not copies, so code that shuffles or removes texts in
 * place would change them for other importers too. The order is independent of the imports: the
 * three outdoor topics come first and albums last. Code that picks by position or with a seeded
 * random generator can pick differently after a reorder.
 */
export const topics: Topic[] = [
  mountains,
  sea,
  gardens,
  pets,
  kitchen,
  evenings,
  work,
  travel,
  thoughts,
  albums,
];

/** Very short sample posts. Each text appears with one or more of the `pictures` that are listed with it. */
export const snapshots: { pictures: string[]; zh: string[]; en: string[] }[] = [
  {
    pictures: ['autumn-hills', 'larch-slope', 'limestone-ridge'],
    zh: ['秋天交卷。', '今日份山。'],
    en: ['Autumn, submitted.'],
  },
  {
    pictures: ['snowy-peaks', 'mountain-path', 'narrow-path'],
    zh: ['存档。', '腿还在抖。'],
    en: ['Still up there in my head.'],
  },
  {
    pictures: ['estuary-bridge', 'bridge-cables'],
    zh: ['过桥。', '风很大。'],
    en: ['Lines.', 'Crossing over.'],
  },
  {
    pictures: ['milky-way-sea', 'milky-way-tall', 'deep-sky'],
    zh: ['晚安。', '抬头。'],
    en: ['Look up.', 'Good night.'],
  },
  {
    pictures: ['spaniels', 'spaniel-on-watch', 'spaniel-waiting'],
    zh: ['上班。', '今天也很忙。'],
    en: ['On duty.'],
  },
  { pictures: ['ginger-cat'], zh: ['老板。'], en: ['The management.'] },
  { pictures: ['espresso'], zh: ['续命。', '周一限定。'], en: ['One more.', 'Fuel.'] },
  { pictures: ['fig-bowl', 'half-a-fig'], zh: ['甜的。', '下午茶。'], en: ['Sweet.'] },
  {
    pictures: ['dandelions', 'dandelion-close', 'dahlia'],
    zh: ['路过。', '春天补货。'],
    en: ['On the way home.'],
  },
  { pictures: ['paint-brushes', 'blue-brush'], zh: ['开工。', '洗笔比画画久。'], en: ['Work in progress.'] },
  {
    pictures: ['drum-and-wine', 'djembe', 'wine-table'],
    zh: ['周五。', '散场。'],
    en: ['Friday.', 'After the party.'],
  },
  {
    pictures: ['first-light', 'sunset-hill'],
    zh: ['早。', '今天结束得很漂亮。'],
    en: ['Morning.', 'That’s a wrap.'],
  },
  { pictures: ['forest-brook', 'brook-steps'], zh: ['静音模式。'], en: ['Offline.'] },
  { pictures: ['toy-bird', 'wall-clock', 'ten-past-ten'], zh: ['家里一角。'], en: ['A corner of home.'] },
  { pictures: ['summer-palace'], zh: ['到此一游。'], en: ['Tourist mode.'] },
  { pictures: ['nuthatch', 'nuthatch-close', 'dragonfly'], zh: ['别动，拍你呢。'], en: ['Hold still.'] },
  { pictures: ['burgers', 'skewers'], zh: ['减肥明天开始。', '炭火万岁。'], en: ['Diet starts tomorrow.'] },
  { pictures: ['pizza', 'spaghetti'], zh: ['碳水使人快乐。'], en: ['Carbs, obviously.'] },
  { pictures: ['grilled-fish', 'green-soup'], zh: ['今天好好吃饭了。'], en: ['Ate like an adult today.'] },
  { pictures: ['cupcakes'], zh: ['第一次没塌。'], en: ['They rose. So did I.'] },
  { pictures: ['kitten', 'cat-and-yarn'], zh: ['新室友。', '毛线已阵亡。'], en: ['New flatmate.'] },
  { pictures: ['heron', 'spoonbills', 'swans'], zh: ['湿地早班。'], en: ['Morning shift at the pond.'] },
  { pictures: ['kingfisher', 'squirrel'], zh: ['等了四十分钟。'], en: ['Worth the wait.'] },
  { pictures: ['butterfly', 'bee-on-aster', 'bee-landing'], zh: ['花园里都很忙。'], en: ['Busy garden.'] },
  { pictures: ['hens'], zh: ['早餐的来源。'], en: ['Breakfast, in person.'] },
  { pictures: ['drum-kit', 'bata-drums'], zh: ['对不起，邻居。'], en: ['Sorry, neighbours.'] },
  { pictures: ['dolphin', 'coral-reef'], zh: ['水下没有信号。'], en: ['No signal down there.'] },
  { pictures: ['summer-festival'], zh: ['夏天还没走远。'], en: ['Summer, one last time.'] },
];

/** Sample replies by authors to comments on their posts. */
export const answers = {
  zh: ['哈哈哈哈', '好呀，私信我', '谢谢！', '下次一起', '被你发现了', '真的', '改天教你', '就等你这句'],
  en: [
    'Haha yes',
    'Message me!',
    'Thank you!',
    'Next time, together',
    'You got me',
    'Deal',
    'Always welcome',
  ],
};
