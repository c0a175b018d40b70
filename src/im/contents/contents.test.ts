import { describe, expect, it } from 'vitest';
import {
  decodeContent,
  encodeMessagePayload,
  FlameContent,
  LocationContent,
  listPreview,
  type MessageContent,
  previewText,
  quotePreview,
  SharePostContent,
  TextContent,
  VideoContent,
} from '.';
import { type JsonMap, parseJson } from './json';
import * as kinds from './kinds';
import { stripLocalPaths } from './payload';

const decode = (payload: JsonMap) => decodeContent(payload.type as number, payload);

describe('message contents', () => {
  it.each(Object.entries(kinds))('%s survives the journey', (_, kind) => {
    const content = kind.create() as MessageContent;
    expect(decode(JSON.parse(encodeMessagePayload(content)))).toEqual(content);
  });

  it('reads the nested and the flat form of a kind alike', () => {
    const club = { id: 7, logo: 'l', name: 'n', address: 'a' };
    expect(decode({ type: 25, shareClub: club })).toEqual(decode({ type: 25, ...club }));
    expect(decode({ type: 11, text: 'not an object', content: 'hi' })).toEqual(
      TextContent.create({ text: 'hi' }),
    );
    const nested = decode({ type: 15, video: { coverUrl: 'c', coverWidth: 300, url: 'v' } });
    expect(nested).toEqual(VideoContent.create({ coverUrl: 'c', coverWidth: 300, coverHeight: 0, url: 'v' }));
    expect(decode({ type: 15, cover: 'c', width: 300, url: 'v' })).toEqual(nested);
    expect(decode({ type: 23, id: 5 })).toEqual(SharePostContent.create({ id: 5, postType: 1 }));
  });

  it.each([
    [
      { type: 13, image: { width: '640', height: 480.7, isSensitive: true } },
      { width: 640, height: 480, isSensitive: 0 },
    ],
    [
      { type: 16, location: { lng: 116, lat: '39.9', name: 5 } },
      { lng: 116, lat: 39.9, name: '5', address: '' },
    ],
    [
      { type: 12, emoji: { index: null, data: null } },
      { index: 0, data: '' },
    ],
    [{ type: 11, text: { content: { nested: true } } }, { text: '' }],
    [
      { type: 99, cmd: null, param: 'x' },
      { cmd: '', param: {} },
    ],
    [
      { type: 22, reply: { message_id: 9, payload: { type: 'x' } } },
      { type: -1, reply: { messageId: '9' } },
    ],
  ])('reads %j whatever its fields are', (payload, expected) => {
    expect(decode(payload)).toMatchObject(expected);
  });

  it('carries reply, entities and mention, and quotes only one level deep', () => {
    const first = TextContent.create({ text: 'first' });
    const reply = { rootMid: '', messageId: '12', messageSeq: 3, fromUid: 'u', fromName: 'U' };
    const second: MessageContent = {
      ...TextContent.create({ text: 'second' }),
      reply: { ...reply, payload: first },
    };
    const third: MessageContent = {
      ...TextContent.create({ text: 'third' }),
      reply: { ...reply, payload: second },
      entities: [{ offset: 0, length: 2, type: 'bold', value: '' }],
      mention: { all: true, uids: ['a'] },
    };
    const sent = JSON.parse(encodeMessagePayload(third));
    expect(sent.reply.payload).toEqual({ type: 11, text: { content: 'second' } });
    expect(decode(sent)).toEqual({
      ...third,
      reply: { ...reply, payload: TextContent.create({ text: 'second' }) },
    });
  });

  it('stops at quotes nested so deep that no store or view could take them', () => {
    let payload: JsonMap = { type: 11, content: 'last' };
    for (let level = 0; level < 3000; level++)
      payload = { type: 11, content: `${level}`, reply: { payload } };
    const content = decode(payload);
    expect(structuredClone(content)).toMatchObject({ text: '2999', reply: { payload: { text: '2998' } } });
  });

  it('writes whole degrees with a decimal point, and leaves texts that look like them alone', () => {
    const text = encodeMessagePayload(LocationContent.create({ lng: 116, lat: -39.5, name: '{"lng":116}' }));
    expect(text).toContain('"lng":116.0,"lat":-39.5,');
    expect(JSON.parse(text).location.name).toBe('{"lng":116}');
  });

  it('drops the paths of files at any depth', () => {
    const content: MessageContent = FlameContent.create({ url: 'u', localPath: '/secret' });
    const payload = {
      list: [{ coverLocalPath: '/x', kept: 1 }],
      ...JSON.parse(encodeMessagePayload(content)),
    };
    expect(stripLocalPaths(payload)).toEqual({ list: [{ kept: 1 }], type: 17, flame: { url: 'u' } });
  });
});

describe('parseJson', () => {
  it('keeps the digits of 64-bit ids', () => {
    const text =
      '{"id":9223372036854775807,"small":1234567890123456,"real":0.5000000000000001,"t":"a\\"18446744073709551615"}';
    expect(parseJson(text)).toEqual({
      id: '9223372036854775807',
      small: 1234567890123456,
      real: 0.5000000000000001,
      t: 'a"18446744073709551615',
    });
  });

  it('refuses broken JSON at once, whatever its length', () => {
    expect(() => parseJson(`{"a":"${'a'.repeat(100_000)}1234567890123456`)).toThrow(SyntaxError);
  });
});

describe('a line of the conversation list', () => {
  const untouched = { revoke: false, revoker: '' };

  it.each([
    [kinds.EmojiContent.create({ data: '同意' }), '', '[同意]'],
    [kinds.EmojiContent.create(), '', '[text00272]'],
    [kinds.ImageContent.create(), '[text00255]', ''],
    [kinds.SharePostContent.create(), '[text00345]', 'text00022'],
    [kinds.OperationContent.create({ text: 'passed' }), '[text00350]', 'passed'],
    [kinds.ExchangeContent.create(), '', 'text01103'],
    [kinds.UnknownContent.create(), '', '[text00251]'],
  ])('of %j', (body, label, text) => {
    expect(listPreview({ body, extra: untouched }, false, (key) => key)).toEqual({ label, text });
  });

  it('tells of a recalled message nothing else, and of a swap how far it is', () => {
    const line = (body: MessageContent, isOwn: boolean, extra: object) =>
      listPreview({ body, extra: { ...untouched, ...extra } }, isOwn, (key) => key).text;
    expect(line(TextContent.create({ text: 'secret' }), true, { revoke: true })).toBe('text00296');
    expect(line(kinds.ExchangeContent.create(), true, {})).toBe('text01102');
    expect(line(kinds.ExchangeContent.create(), true, { revoker: '17' })).toBe('text01104');
  });
});

it.each([
  [TextContent.create({ text: 'hi [1003]' }), 'hi [1003]', 'hi [1003]'],
  [kinds.EmojiContent.create({ data: '同意' }), '[同意]', '[同意]'],
  [kinds.ContactContent.create({ text: 'a number' }), '[text00348]', '[text00277]'],
  [kinds.OperationContent.create({ title: 'News' }), '[text00350]', 'News'],
  [kinds.UnknownContent.create(), '[未知消息]', '[text00251]'],
])('notifications and quotes have their own words for %j', (content, notice, quote) => {
  const translate = (key: string) => key;
  expect([previewText(content, translate), quotePreview(content, translate)]).toEqual([notice, quote]);
});
