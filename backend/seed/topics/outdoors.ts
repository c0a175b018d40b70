/*
 * Holds three topics as constant data, each with its own posts and comments in Chinese and
 * English. The languages aren't translations of each other, and their lists differ in length:
 * mountains has ten Chinese posts and seven English ones. Comments form one pool per topic and
 * language, and nothing in the data ties a comment to a particular post. Tags such as #hiking are
 * simply part of the text, because a post has no separate field for them.
 */
import type { Topic } from './topic';

// Sample posts and comments for the demo community. Each post is a list: first its text, and then the names of
// its pictures in backend/seed/photos.

export const mountains: Topic = {
  zh: {
    posts: [
      ['这条路，值得走两次', 'mountain-path', 'snowy-peaks'],
      ['凌晨四点出发，七点整太阳从山脊后面翻出来，什么都值了。#日出', 'first-light', 'sunset-hill'],
      ['本来约了五个人，最后两个人上的山。也挺好，安静。', 'narrow-path'],
      ['体力还行，膝盖有意见。', 'limestone-ridge'],
      ['下山时下雨了，索性坐在溪边吃完了所有的饼干。', 'forest-brook', 'brook-steps'],
      ['山里的秋天比手机里的红一点。', 'autumn-hills', 'larch-slope', 'limestone-ridge'],
      ['录了十秒水声，够我开一周的会。', 'video:brook'],
      ['周六徒步还差一个人，15公里，爬升600，午饭自己带。#徒步'],
      ['翻过垭口的时候风大到说不出话，那就不说了。', 'video:over-the-pass'],
      ['第一次一个人走完全程。没有想象中孤单。', 'mountain-path', 'narrow-path', 'brook-steps'],
    ],
    comments: [
      '这是哪条线？求轨迹',
      '下次叫上我，我背水',
      '云太会站位了',
      '我上周也在那儿，可惜全是雾',
      '膝盖：我不同意',
      '照片里都能闻到松针味',
      '几点出发的？我起不来但我想看看',
      '带相机了吗？借我学学构图',
      '周六我可以，鞋底刚换',
      '这光线等了多久',
      '看完想辞职半天',
      '注意补水，山上比城里干',
    ],
  },
  en: {
    posts: [
      ['Took the long way round. Would take it again.', 'narrow-path', 'snowy-peaks'],
      ['Up at 4, summit at 7, asleep on the bus by 9.', 'first-light'],
      ['The path said 3 hours. The path lied.', 'mountain-path'],
      ['Ten seconds of stream for your lunch break.', 'video:brook'],
      ['Larches doing their one big thing of the year.', 'larch-slope', 'autumn-hills'],
      ['Anyone up for an easy 12 km on Sunday? Coffee first, hills second. #hiking'],
      ['Phone at 4%, sun at 100%.', 'video:sundown'],
    ],
    comments: [
      'Where is this? Asking for my calves',
      'That light! What time was it?',
      'I’m in for Sunday if there is cake',
      'My knees hurt just looking at it',
      'Saving this for autumn',
      'Did you go alone?',
      'The sky really showed up for you',
      'Take me next time',
      'Which boots are those?',
    ],
  },
};

/**
 * Three Chinese posts and one English post here are text alone, which the type allows because the
 * list of pictures may be empty. A picture may serve several posts: "estuary-bridge" appears twice
 * in Chinese and once in English, and "video:sundown" is also used by an English post in
 * mountains. Before renaming a picture, search all topics and the snapshots. The "video:" prefix
 * has to stay, since it alone tells a video from a picture.
 */
export const sea: Topic = {
  zh: {
    posts: [
      ['凌晨三点的海边，等到了银河', 'milky-way-sea'],
      ['今晚有人想去江边吹风吗'],
      ['桥上的风把帽子吹走了，头发终于自由了。', 'estuary-bridge', 'bridge-cables'],
      ['退潮以后海就不说话了。', 'video:night-tide'],
      ['台风前的最后一个好天气，骑到头再回来。', 'estuary-bridge'],
      ['拍星空的第一课：带两件外套。第二课：带三件。', 'milky-way-tall', 'deep-sky'],
      ['把手机放在沙子里拍的，现在手机也是海边的了。', 'video:sundown'],
      ['周五晚八点，滨江跑道，慢跑五公里，聊得动天的速度。#夜跑'],
      ['在码头坐了一个小时，看了七条船，一条都不认识。'],
    ],
    comments: [
      '这是不是去年那个观景台',
      '太好看了吧，能当壁纸吗',
      '算我一个，我带啤酒',
      '帽子捡回来没有？',
      '参数参数参数',
      '我在江对岸，挥挥手',
      '慢跑我可以，聊天我更可以',
      '冷不冷？我已经替你冷了',
      '银河：终于有人来看我了',
      '这个声音循环了十遍',
    ],
  },
  en: {
    posts: [
      ['Three jackets, two thermoses, one Milky Way.', 'milky-way-tall'],
      ['Low tide, no signal, perfect evening.', 'video:night-tide'],
      ['Bridges look better when you don’t have to cross them for work.', 'bridge-cables'],
      ['Evening run along the river, 8 pm, chatty pace. Who’s in? #running'],
      ['Counted seven boats and recognised none of them.', 'estuary-bridge'],
      ['Somewhere in this picture is a planet with better rent.', 'deep-sky'],
    ],
    comments: [
      'Okay this is unfair',
      'Settings please!',
      'Chatty pace is the only pace I have',
      'How cold was it, honestly?',
      'New wallpaper, thank you',
      'I can hear this picture',
      'Bring a fourth jacket next time',
      'Room for one more on the pier?',
    ],
  },
};

/**
 * Some comments answer one post by its content: "Save me half the bench" needs the park bench, and
 * "Show winner confirmed" needs the dahlia. Rewording or removing such a post leaves its comment
 * without a subject, so edit both together, within the same language. The order of names after the
 * text is the order of the pictures in the post's list, and it may differ between languages: the
 * Chinese nuthatch post starts with "nuthatch", the English one with "nuthatch-close". This topic
 * has no videos.
 */
export const gardens: Topic = {
  zh: {
    posts: [
      ['蒲公英把整个傍晚都占了。', 'dandelions', 'dandelion-close'],
      ['在树上看见一只倒着走路的鸟，它看我也是倒着的。', 'nuthatch', 'nuthatch-close'],
      ['阳台的大丽花开了，邻居以为我买的假花。', 'dahlia'],
      ['等了二十分钟，蜻蜓终于停下来让我拍。', 'dragonfly'],
      ['小时候觉得吹蒲公英要许愿，现在觉得能吹动就很好。', 'dandelion-close'],
      ['公园里的爷爷教我认了六种鸟，我记住了麻雀。', 'nuthatch'],
      ['今天的快乐是免费的：树影、风、和一张没人的长椅。'],
      ['花市收摊前半小时去，老板会送你一把。#花', 'dahlia'],
    ],
    comments: [
      '这是䴓吧？会倒着爬树的那种',
      '邻居笑死我',
      '微距镜头吗',
      '许了什么愿',
      '我家大丽花还是个土豆',
      '好会等',
      '哪个公园？周末去坐坐',
      '爷爷才是顶流',
      '光打得像电影',
    ],
  },
  en: {
    posts: [
      ['This bird walks down trees head first and honestly, same.', 'nuthatch-close', 'nuthatch'],
      ['Golden hour belongs to the dandelions.', 'dandelions'],
      ['My balcony dahlia thinks it’s a show winner. It is.', 'dahlia'],
      ['He held still for exactly one photo.', 'dragonfly'],
      ['Park bench, warm bread, nowhere to be. #slowsunday'],
    ],
    comments: [
      'Nuthatch! Great spot',
      'Show winner confirmed',
      'What do you feed it?',
      'I needed this today',
      'One photo is all you needed',
      'Save me half the bench',
      'The colours are unreal',
    ],
  },
};
