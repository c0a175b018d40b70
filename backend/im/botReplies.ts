import * as contents from '@/im/contents';
import type { Language } from '../formatting';
import type { Message } from './messageLog';

/** Demo users' replies to one kind of message. If `about` is missing, the replies fit any message. */
interface Replies {
  about?: RegExp;
  zh: string[];
  en: string[];
}

/** The first match is used. The last entry fits any text. */
const repliesToText: Replies[] = [
  {
    about: /^(hi|hello|hey|yo|你好|您好|嗨|哈喽|在吗|在不在)/i,
    zh: ['嗨，你好呀～', '在的，刚到家。今天过得怎么样？', '哈喽，很高兴认识你'],
    en: [
      'Hey, nice to hear from you!',
      'Hi! Just got home. How was your day?',
      'Hello there, what are you up to?',
    ],
  },
  {
    about: /周末|明天|今晚|一起|见面|weekend|tomorrow|tonight|meet|together/i,
    zh: ['可以啊，你想几点？', '周六下午我有空，找个地方喝咖啡？', '好主意，我看下安排，晚点告诉你'],
    en: [
      'Sounds good, what time suits you?',
      'I’m free on Saturday afternoon. Coffee?',
      'Great idea, let me check and tell you later.',
    ],
  },
  {
    about: /[?？]|吗|呢|what|where|how/i,
    zh: ['哈哈，这个问题我得想想', '我觉得可以，你呢？', '大概十五分钟的路，不远'],
    en: [
      'Ha, let me think about that one.',
      'I’d say yes. What about you?',
      'About fifteen minutes from here, not far.',
    ],
  },
  {
    zh: ['哈哈真的吗', '我也这么觉得', '说得对，继续讲，我在听', '收到～我先去倒杯水，马上回来'],
    en: [
      'Haha, really?',
      'Same here, to be honest.',
      'Go on, I’m listening.',
      'Got it. Grabbing some tea, back in a second.',
    ],
  },
];

/** Replies to messages other than texts, by the type of their content. */
const repliesByType: Record<number, Replies> = {
  [contents.EmojiContent.type]: { zh: ['哈哈哈这个表情太可爱了'], en: ['Haha, that sticker is the best.'] },
  [contents.ImageContent.type]: {
    zh: ['照片拍得真好，在哪里？', '好看！光线很棒'],
    en: ['Lovely photo, where is that?', 'Nice! Great light.'],
  },
  [contents.VoiceContent.type]: { zh: ['你的声音很好听'], en: ['You have a nice voice.'] },
  [contents.VideoContent.type]: { zh: ['看完了，太有意思了'], en: ['Just watched it, so good.'] },
  [contents.LocationContent.type]: {
    zh: ['这里我知道，附近有家很好吃的面馆'],
    en: ['I know that place, there’s a great noodle shop next door.'],
  },
  [contents.FlameContent.type]: { zh: ['看到了！还没看够就没了'], en: ['Saw it! Gone too fast.'] },
  [contents.AlbumApplyContent.type]: { zh: ['先聊聊天再说吧～'], en: ['Let’s talk a little first.'] },
  [contents.AlbumUnlockedContent.type]: {
    zh: ['谢谢信任，这就去看'],
    en: ['Thank you for the trust. Having a look!'],
  },
  [contents.ContactContent.type]: { zh: ['加好了，备注是你的名字'], en: ['Added you!'] },
  [contents.SharePostContent.type]: { zh: ['这条我点过赞'], en: ['I liked that one, too.'] },
  [contents.ShareUserContent.type]: {
    zh: ['看起来人很好，你们认识？'],
    en: ['Seems nice. Do you know each other?'],
  },
  [contents.ShareClubContent.type]: {
    zh: ['这家我去过，下次一起？'],
    en: ['I have been there. Next time together?'],
  },
  [contents.ExchangeContent.type]: { zh: ['这次先不换，下次一定'], en: ['Not this time, but soon.'] },
};
const defaultReplies: Replies = { zh: ['收到，我看看'], en: ['Got it, having a look.'] };

/**
 * Returns an answer that fits the message and its language. If the message has no words, the answer is in the
 * language of the sender's app. `turn` is the number of earlier answers, so that the bot doesn't repeat
 * itself.
 */
export function replyTo(message: Message, turn: number, senderLanguage: Language): string {
  const text = message.kind === contents.TextContent.type ? textOf(message) : undefined;
  const fitting =
    text === undefined
      ? (repliesByType[message.kind] ?? defaultReplies)
      : repliesToText.find(({ about }) => !about || about.test(text))!;
  const choice = fitting[detectLanguage(text) ?? senderLanguage];
  return choice[turn % choice.length]!;
}

/** Undefined if the text has no letters. */
function detectLanguage(text = ''): Language | undefined {
  if (/\p{Script=Han}/u.test(text)) return 'zh';
  return /\p{Letter}/u.test(text) ? 'en' : undefined;
}

function textOf({ content }: Message): string {
  const { text } = JSON.parse(content) as { text?: { content?: unknown } };
  return typeof text?.content === 'string' ? text.content.trim() : '';
}
