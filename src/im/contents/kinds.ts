import { type ContentOf, contentKind, float, int, jsonMap, searchableText, text } from './contentKind';

export const TextContent = contentKind(11, 'text', { text: searchableText('content') });
export type TextContent = ContentOf<typeof TextContent>;

/** A sticker. `index` is the sticker's number in the table of stickers, and `data` is its name. */
export const EmojiContent = contentKind(12, 'emoji', { index: int('index'), data: text('data') });
export type EmojiContent = ContentOf<typeof EmojiContent>;

export const ImageContent = contentKind(13, 'image', {
  width: int('width'),
  height: int('height'),
  url: text('url'),
  localPath: text('localPath'),
  /** A smaller copy, shown in the chat. */
  coverLocalPath: text('coverLocalPath'),
  isSensitive: int('isSensitive'),
});
export type ImageContent = ContentOf<typeof ImageContent>;

export const VoiceContent = contentKind(14, 'voice', {
  /** The duration in whole seconds. */
  timeTrad: int('timeTrad'),
  url: text('url'),
  localPath: text('localPath'),
});
export type VoiceContent = ContentOf<typeof VoiceContent>;

export const VideoContent = contentKind(15, 'video', {
  url: text('url'),
  localPath: text('localPath'),
  second: int('second'),
  coverUrl: text('coverUrl', 'cover'),
  coverLocalPath: text('coverLocalPath'),
  coverWidth: int('coverWidth', { flatKey: 'width', initial: 100 }),
  coverHeight: int('coverHeight', { flatKey: 'height', initial: 100 }),
  isSensitive: int('isSensitive'),
});
export type VideoContent = ContentOf<typeof VideoContent>;

export const LocationContent = contentKind(16, 'location', {
  lng: float('lng'),
  lat: float('lat'),
  address: text('address'),
  name: text('name'),
});
export type LocationContent = ContentOf<typeof LocationContent>;

/** A snap: a picture that disappears after the receiver has opened it. */
export const FlameContent = contentKind(17, 'flame', { url: text('url'), localPath: text('localPath') });
export type FlameContent = ContentOf<typeof FlameContent>;

/** The sender asks to see the receiver's private album. `status` is an `AlbumAnswer`. */
export const AlbumApplyContent = contentKind(18, 'albumApply', { status: int('status') });
export type AlbumApplyContent = ContentOf<typeof AlbumApplyContent>;

/** The sender has given the receiver access to the private album. */
export const AlbumUnlockedContent = contentKind(19, 'albumUnlocked', {});
export type AlbumUnlockedContent = ContentOf<typeof AlbumUnlockedContent>;

export const ContactContent = contentKind(20, 'contact', {
  name: text('name'),
  icon: text('icon'),
  text: searchableText('content'),
});
export type ContactContent = ContentOf<typeof ContactContent>;

/** A card with a button. Only system accounts send these. */
export const OperationContent = contentKind(21, 'operation', {
  image: text('image'),
  title: text('title'),
  text: searchableText('content'),
  buttonDesc: text('buttonDesc'),
  buttonLink: text('buttonLink'),
});
export type OperationContent = ContentOf<typeof OperationContent>;

export const SharePostContent = contentKind(23, 'sharePost', {
  id: int('id'),
  /** In payloads from old clients, `type` is the type of the content, so the post's type has another key. */
  postType: int('type', { flatKey: 'postType', missing: 1 }),
  image: text('image'),
  multi: int('multi'),
  text: searchableText('content'),
  nickname: text('nickname'),
  avatar: text('avatar'),
  userId: int('userId'),
  vipLevel: int('vipLevel'),
  isVerified: int('isVerified'),
});
export type SharePostContent = ContentOf<typeof SharePostContent>;

export const ShareUserContent = contentKind(24, 'shareUser', {
  id: int('id'),
  avatar: text('avatar'),
  nickname: text('nickname'),
  vipLevel: int('vipLevel'),
  isVerified: int('isVerified'),
  age: int('age'),
  height: int('height'),
  weight: int('weight'),
  role: int('role'),
});
export type ShareUserContent = ContentOf<typeof ShareUserContent>;

/** A shared place, which the protocol calls a club. */
export const ShareClubContent = contentKind(25, 'shareClub', {
  id: int('id'),
  logo: text('logo'),
  name: text('name'),
  address: text('address'),
});
export type ShareClubContent = ContentOf<typeof ShareClubContent>;

/** A photo to swap: the receiver can see it only after sending one in return. */
export const ExchangeContent = contentKind(26, 'exchange', {
  id: text('id'),
  url: text('url'),
  localPath: text('localPath'),
});
export type ExchangeContent = ContentOf<typeof ExchangeContent>;

export const SysTextContent = contentKind(28, 'sysText', { text: searchableText('content') });
export type SysTextContent = ContentOf<typeof SysTextContent>;

/** A command from the server. The app executes it, and neither stores nor shows it. */
export const CmdContent = contentKind(99, '', { cmd: text('cmd'), param: jsonMap('param') });
export type CmdContent = ContentOf<typeof CmdContent>;

// Standard message types of the IM protocol, which other clients may send. Chats show them as unsupported
// messages, and notifications show their text or type.

export const BasicTextContent = contentKind(1, '', { text: searchableText('content') });
export type BasicTextContent = ContentOf<typeof BasicTextContent>;

export const BasicImageContent = contentKind(2, '', {
  width: int('width'),
  height: int('height'),
  url: text('url'),
  localPath: text('localPath'),
});
export type BasicImageContent = ContentOf<typeof BasicImageContent>;

export const BasicVoiceContent = contentKind(4, '', {
  timeTrad: int('timeTrad'),
  url: text('url'),
  waveform: text('waveform'),
  localPath: text('localPath'),
});
export type BasicVoiceContent = ContentOf<typeof BasicVoiceContent>;

export const BasicVideoContent = contentKind(5, '', {
  coverUrl: text('cover'),
  coverLocalPath: text('coverLocalPath'),
  localPath: text('localPath'),
  size: int('size'),
  width: int('width'),
  height: int('height'),
  second: int('second'),
  url: text('url'),
});
export type BasicVideoContent = ContentOf<typeof BasicVideoContent>;

export const BasicCardContent = contentKind(7, '', {
  name: text('name'),
  uid: text('uid'),
  vercode: text('vercode'),
});
export type BasicCardContent = ContentOf<typeof BasicCardContent>;

/**
 * The decoded content of a message with an unknown type. The database still contains the original payload.
 */
export const UnknownContent = contentKind(-1, '', {});
export type UnknownContent = ContentOf<typeof UnknownContent>;
