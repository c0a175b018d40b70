import { type ContentOf, contentKind, int, map, real, text, words } from './contentKind';

export const TextContent = contentKind(11, 'text', { text: words('content') });
export type TextContent = ContentOf<typeof TextContent>;

/** A sticker: its number in the sticker table, and its name. */
export const EmojiContent = contentKind(12, 'emoji', { index: int('index'), data: text('data') });
export type EmojiContent = ContentOf<typeof EmojiContent>;

export const ImageContent = contentKind(13, 'image', {
  width: int('width'),
  height: int('height'),
  url: text('url'),
  localPath: text('localPath'),
  /** A small copy for the chat. */
  coverLocalPath: text('coverLocalPath'),
  isSensitive: int('isSensitive'),
});
export type ImageContent = ContentOf<typeof ImageContent>;

export const VoiceContent = contentKind(14, 'voice', {
  /** Whole seconds. */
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
  lng: real('lng'),
  lat: real('lat'),
  address: text('address'),
  name: text('name'),
});
export type LocationContent = ContentOf<typeof LocationContent>;

/** A picture that burns after reading. */
export const FlameContent = contentKind(17, 'flame', { url: text('url'), localPath: text('localPath') });
export type FlameContent = ContentOf<typeof FlameContent>;

/** Somebody asks to see the private album. `status` is an `AlbumAnswer`. */
export const AlbumApplyContent = contentKind(18, 'albumApply', { status: int('status') });
export type AlbumApplyContent = ContentOf<typeof AlbumApplyContent>;

/** The sender opened the private album to the receiver. */
export const AlbumUnlockedContent = contentKind(19, 'albumUnlocked', {});
export type AlbumUnlockedContent = ContentOf<typeof AlbumUnlockedContent>;

export const ContactContent = contentKind(20, 'contact', {
  name: text('name'),
  icon: text('icon'),
  text: words('content'),
});
export type ContactContent = ContentOf<typeof ContactContent>;

/** A card from the service side, with a button. */
export const OperationContent = contentKind(21, 'operation', {
  image: text('image'),
  title: text('title'),
  text: words('content'),
  buttonDesc: text('buttonDesc'),
  buttonLink: text('buttonLink'),
});
export type OperationContent = ContentOf<typeof OperationContent>;

export const SharePostContent = contentKind(23, 'sharePost', {
  id: int('id'),
  /** At the top level "type" is the content's own. */
  postType: int('type', { flatKey: 'postType', missing: 1 }),
  image: text('image'),
  multi: int('multi'),
  text: words('content'),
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

export const ShareClubContent = contentKind(25, 'shareClub', {
  id: int('id'),
  logo: text('logo'),
  name: text('name'),
  address: text('address'),
});
export type ShareClubContent = ContentOf<typeof ShareClubContent>;

/** A picture that shows once the other side has sent one, too. */
export const ExchangeContent = contentKind(26, 'exchange', {
  id: text('id'),
  url: text('url'),
  localPath: text('localPath'),
});
export type ExchangeContent = ContentOf<typeof ExchangeContent>;

export const SysTextContent = contentKind(28, 'sysText', { text: words('content') });
export type SysTextContent = ContentOf<typeof SysTextContent>;

/** A command from the server. Never stored, never shown. */
export const CmdContent = contentKind(99, '', { cmd: text('cmd'), param: map('param') });
export type CmdContent = ContentOf<typeof CmdContent>;

// The protocol's own kinds. Our app sends none of them, but shows them when others do.

export const BasicTextContent = contentKind(1, '', { text: words('content') });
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

/** What a payload of any other type reads as. The message keeps its payload. */
export const UnknownContent = contentKind(-1, '', {});
export type UnknownContent = ContentOf<typeof UnknownContent>;
