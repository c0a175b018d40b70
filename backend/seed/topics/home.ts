/*
 * Supplies sample posts and replies about animals, food and nights at home, as plain data in
 * Chinese and English. The languages share themes and photos, but their lists differ in length and
 * wording. `seedPosts` picks both the author and the commenters by the language of a draft, so a
 * text under the wrong key would come from somebody who doesn't speak it.
 */
import type { Topic } from './topic';

// Sample posts and comments for the demo community. Each post is a list: first its text, and then the names of
// its pictures in backend/seed/photos.

export const pets: Topic = {
  zh: {
    posts: [
      ['邻居家的两位保安，今天也准时到岗，风雨无阻', 'spaniels'],
      ['大毛负责看，二毛负责等。', 'spaniel-on-watch', 'spaniel-waiting'],
      ['它看了我十分钟，我把最后一口鸡胸肉给它了。', 'ginger-cat'],
      ['橘猫的重量和它的道德感成反比。', 'ginger-cat'],
      ['出差三天，回家时两只狗假装不认识我，坚持了四秒。', 'spaniel-waiting'],
      ['有没有人周末一起遛狗？我家的社恐，人也是。#遛狗'],
      ['今天在宠物医院，隔壁的猫比我还会叹气。'],
      ['给狗洗澡等于给自己洗澡，顺便洗了整个浴室。', 'spaniel-on-watch'],
    ],
    comments: [
      '保安证办一下',
      '二毛的眼神我受不了',
      '四秒已经是极限了',
      '我家那只三秒',
      '橘猫：听不懂，先吃',
      '可以借来上两天班吗',
      '想摸，隔着屏幕也想摸',
      '周末我带我家的来，也社恐，刚好',
      '这耳朵是批发的吗',
      '叹气的猫值得一个拥抱',
    ],
  },
  en: {
    posts: [
      ['Neighbourhood watch, morning shift.', 'spaniels'],
      ['He has been waiting by the fence since I said “maybe later”.', 'spaniel-waiting'],
      ['I pay the rent. She owns the place.', 'ginger-cat'],
      ['Dog walk this Saturday? Mine is shy, I talk too much, it evens out. #dogs'],
      ['Four seconds of pretending not to know me. New record.', 'spaniel-on-watch'],
    ],
    comments: [
      'Promote them both',
      'The EARS',
      'She looks like she reads contracts',
      'Mine will be there, also shy',
      'Give him the treat. Now.',
      'I’ve been judged by this cat',
      'Employee of the month',
    ],
  },
};

/**
 * `espresso` belongs to four posts, two in each language, but `pictureOf` measures the file once
 * and shares the result. The order of the names counts: the Chinese fig post opens with `fig-bowl`
 * and the English one with `half-a-fig`, and `mediaOf` keeps that order because `Promise.all`
 * returns its results in the order of its input.
 */
export const kitchen: Topic = {
  zh: {
    posts: [
      ['无花果要等它自己裂开，急不来。', 'fig-bowl', 'half-a-fig'],
      ['咖啡店老板说今天的豆子有杏子味，我喝出了周一味。', 'espresso'],
      ['学会了做葱油拌面，从此泡面失去了我。'],
      ['一个人吃火锅的第三年，已经知道每样点多少。'],
      ['下班路上买了一袋橘子，到家只剩半袋。'],
      ['请推荐一家吃完不会后悔的夜宵，坐标静安。#夜宵'],
      ['凌晨的厨房最安静，冰箱的灯像舞台。'],
      ['第十七次拉花，终于像一片叶子了。你们说像什么都行，我说是叶子。', 'espresso'],
      ['妈妈寄来一箱腊肉，附一张纸条：分给朋友吃。有人要吗？'],
      ['试了三家生煎，第二家的汤最烫，也最好。'],
    ],
    comments: [
      '周一味笑出声',
      '是叶子，我作证',
      '腊肉我要！我带米来',
      '生煎店名交出来',
      '静安的话去江宁路那家面馆，开到两点',
      '火锅别一个人了，我报名',
      '无花果配芝士了解一下',
      '葱油的秘诀是什么',
      '看饿了，谢谢你',
      '橘子：我自愿的',
      '这颜色太好看了',
    ],
  },
  en: {
    posts: [
      ['You can’t rush a fig.', 'half-a-fig', 'fig-bowl'],
      ['Barista said “notes of apricot”. I got “notes of Monday”.', 'espresso'],
      ['Made focaccia. Ate focaccia. There is no photo because there is no focaccia.'],
      ['Best dumplings near Jing’an after midnight? Asking as a chef. #latenight'],
      ['My grandmother’s sauce takes five hours. Her patience takes longer.'],
      ['Attempt 17 at latte art. It’s a leaf. Don’t argue.', 'espresso'],
      ['Cooking for four on Thursday and only three have said yes.'],
    ],
    comments: [
      'Definitely a leaf',
      'Is the fourth seat still free?',
      'There’s a place on Jiangning Road, open till two',
      'Recipe or it didn’t happen',
      'Notes of Monday, I’m stealing that',
      'That red!',
      'Teach me the sauce',
      'I’ll bring wine and zero skills',
    ],
  },
};

/**
 * Comments are not paired with posts by position, even where both lists have ten entries: the
 * first Chinese comment, about the five yuan, answers the sixth post. Change such a detail in the
 * post and in its reply together, and likewise the time “ten past ten”, which the clock pictures
 * also go with. All names here are photos. A name that starts with “video:” would make `mediaOf`
 * return that clip and ignore the other pictures of the post.
 */
export const evenings: Topic = {
  zh: {
    posts: [
      ['朋友家的客厅，一面鼓，一瓶酒，十一点邻居来敲门，坐下一起喝了。', 'drum-and-wine', 'djembe'],
      ['学非洲鼓的第一个月，节奏还在，邻居还在。', 'djembe'],
      ['今天谁也不见，只见这瓶酒。', 'wine-table'],
      ['睡前看了一部老电影，主角说“明天再说”，我觉得很有道理。'],
      ['把灯换成了鸟。', 'toy-bird', 'toy-bird-close'],
      ['失眠的人在不在？聊五块钱的。'],
      ['周日晚上的十点十分，是一周里最短的时刻。', 'ten-past-ten', 'wall-clock'],
      ['在二手店淘到一张唱片，老板说前主人每年生日都听。现在轮到我了。'],
      ['有人想组桌游局吗？会输的优先。#桌游'],
      ['今晚的月亮很大，我决定原谅今天。'],
    ],
    comments: [
      '五块钱的聊完了，续费',
      '邻居是好邻居',
      '灯的链接！',
      '我每次都输，够资格了',
      '什么片子？我也想明天再说',
      '唱片是哪张',
      '鼓能借我敲两下吗，就两下',
      '十点十分真的过分',
      '这客厅太舒服了',
      '月亮替我问好',
    ],
  },
  en: {
    posts: [
      ['One drum, one bottle, one very patient neighbour.', 'drum-and-wine', 'wine-table'],
      ['Replaced the lamp with a bird. No regrets.', 'toy-bird-close'],
      ['Ten past ten on a Sunday is the shortest minute of the week.', 'wall-clock'],
      ['Board games on Friday. Sore losers especially welcome. #boardgames'],
      ['Can’t sleep. Tell me the most boring thing you know.'],
      ['Found a record with a birthday note in the sleeve. Happy 30th, stranger.'],
    ],
    comments: [
      'The population of Luxembourg is about 670,000',
      'I lose beautifully, count me in',
      'Where is that lamp from?',
      'Play it on your birthday now, that’s the rule',
      'Your neighbour deserves a medal',
      'Sunday evenings should be illegal',
      'Paint drying. Literally, I’m watching it now',
    ],
  },
};
