/*
 * Holds Chinese and English sample texts about jobs, trips and everyday musings, as plain data
 * without logic. Each constant has a list of posts and a pool of comments per language, and no
 * comment names the post it answers. The link is in the wording alone: “Sad chords are the best
 * chords” fits the post about the synth, and loses its subject if that post goes. The languages
 * are not translations of each other: `work` has ten Chinese posts but seven English ones.
 */
import type { Topic } from './topic';

// Sample posts and comments for the demo community. Each post is a list: first its text, and then the names of
// its pictures in backend/seed/photos.

export const work: Topic = {
  zh: {
    posts: [
      ['工作室收拾好了，周末来画画吗', 'paint-brushes', 'blue-brush'],
      ['甲方说“再大气一点”，我把窗户打开了。', 'paint-brushes'],
      ['夜班结束，急诊门口的豆浆是甜的。'],
      ['今天学生问我，历史为什么总是重复，我说因为你们上周也没背书。'],
      ['代码能跑，我不能跑，打车回家。'],
      ['修好了一台1972年的相机，快门声像一句“好的”。'],
      ['面试官问我最大的缺点，我说对不起我没准备这题。'],
      ['小提琴排练到十一点，指挥说“最后一遍”说了六遍。'],
      ['辞职第一天，七点醒了，又幸福地睡了。'],
      ['求一位会修老式台灯的朋友，报酬是晚饭。'],
    ],
    comments: [
      '再大气一点哈哈哈哈',
      '最后一遍：指所有的遍',
      '周末可以，我只会画太阳',
      '夜班辛苦了，早点睡',
      '台灯什么牌子？拍张照看看',
      '学生：有被冒犯到',
      '我也想听那个快门声',
      '辞职快乐！',
      '豆浆加油条才完整',
      '颜料配色好绝',
    ],
  },
  en: {
    posts: [
      ['Studio’s finally tidy. Come ruin it with paint on Saturday.', 'blue-brush', 'paint-brushes'],
      ['Client asked for “more air”. I opened a window.'],
      ['Night shift done. The city smells like bread and bad decisions.'],
      ['A student asked why gravity. Fair question. Class dismissed.'],
      ['The code runs. I do not.'],
      ['Fixed a synth from 1984. It immediately played a sad chord.'],
      ['Looking for someone who can repair old lamps. Payment in dinner.'],
    ],
    comments: [
      'I can only paint suns, is that okay?',
      'More air, amazing',
      'Sleep well, hero',
      'Why gravity indeed',
      'What lamp? I might know someone',
      'Sad chords are the best chords',
      'Saturday works for me',
    ],
  },
};

/**
 * A picture name has neither folder nor extension, because `measure` in pictures.ts adds both:
 * `rocket-launch` becomes `photos/rocket-launch.jpg`. A misspelt name makes sharp fail instead of
 * giving an empty picture. The numbers of posts and comments may differ, as in English with five
 * posts and six comments.
 */
export const travel: Topic = {
  zh: {
    posts: [
      ['站在佛香阁下面，导游说往左看，大家都在看鸽子。', 'summer-palace'],
      ['火箭升空的时候，旁边的小朋友说“再见”。', 'rocket-launch'],
      ['第一次去北方，鼻子里先结冰，再结缘。'],
      ['绿皮火车十四个小时，对面的大叔给了我一半的鸡腿。'],
      ['昆明湖边坐到闭园，脚很酸，心很软。#旅行', 'summer-palace'],
      ['下个月去成都，求本地人带路，我负责买单第一顿。'],
      ['护照过期了，我也快了。'],
      ['青旅上铺的人说梦话，说的是我的家乡话。'],
    ],
    comments: [
      '成都欢迎你，不吃辣也带你吃辣',
      '半只鸡腿的情谊',
      '小朋友好温柔',
      '昆明湖的日落绝了',
      '上铺：他乡遇故知',
      '鼻子结冰是真的',
      '护照续一下，人也续一下',
      '下次去叫我，我给你当导游',
    ],
  },
  en: {
    posts: [
      ['The kid next to me waved goodbye to the rocket. I cried a bit.', 'rocket-launch'],
      ['Everyone looked at the pagoda. I looked at the pigeons looking at everyone.', 'summer-palace'],
      ['14 hours on a slow train, half a chicken leg from a stranger, best trip of the year.'],
      ['In Chengdu next month. Who wants to watch me fail at hotpot? #travel'],
      ['Lost my luggage, kept my umbrella. It’s sunny.'],
    ],
    comments: [
      'Bye bye rocket, I’m not okay',
      'I’ll order the mild one for you. There is no mild one',
      'Slow trains are the best trains',
      'The pigeons have the better view',
      'Hope the suitcase finds you',
      'Proud of the umbrella',
    ],
  },
};

/**
 * None of these posts has a picture, yet each is still a list, with the text as its single entry.
 * Hashtags stand at the end of their text, as in “#shanghai”, so no following word can run into
 * the tag. Apostrophes are typographic, since a straight one would end the single-quoted string.
 */
export const thoughts: Topic = {
  zh: {
    posts: [
      ['三十岁以后，朋友是“到家说一声”。'],
      ['今天被陌生人夸了鞋，开心到走反了方向。'],
      ['想找一个人一起去看早场电影，看完各回各家，也行。'],
      ['“你吃了吗”是我听过最实用的情话。'],
      ['地铁上有人睡着了，靠着我的肩，我坐过了两站。'],
      ['把聊天记录往上翻，发现当时的自己话真多。'],
      ['有没有人和我一样，喜欢下雨天但讨厌湿袜子？'],
      ['今年的目标完成了三分之一：活着。'],
      ['新搬来这个区，请问哪里可以晒太阳不花钱？#上海'],
      ['合得来的人，连沉默都有来有回。'],
      ['刚注册，不知道说什么，先说你好。'],
    ],
    comments: [
      '你好你好',
      '到家说一声',
      '坐过两站的人最温柔',
      '什么鞋，我也想被夸',
      '早场电影我可以，我自带爆米花',
      '湿袜子是原则问题',
      '三分之一很厉害了',
      '图书馆三楼靠窗，晒一下午',
      '吃了，你呢',
      '说到心里了',
      '抱一下',
    ],
  },
  en: {
    posts: [
      ['After 30, friendship is “text me when you’re home”.'],
      ['A stranger liked my shoes and I walked the wrong way for ten minutes.'],
      ['Someone fell asleep on my shoulder on the metro. I missed two stops.'],
      ['New here. Where do people in this city go to do nothing? #shanghai'],
      ['Love rain. Hate wet socks. It’s complicated.'],
      ['Morning cinema, tiny popcorn, no talking. Ideal date, honestly.'],
      ['Just signed up. Hello, I suppose?'],
    ],
    comments: [
      'Hello, we suppose',
      'Text me when you’re home',
      'Two stops! You’re a good person',
      'Third floor of the library, window seat',
      'What shoes though',
      'Wet socks are a dealbreaker',
      'I’d go to that cinema',
      'Welcome!',
    ],
  },
};
