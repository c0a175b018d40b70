import { beforeAll, describe, expect, it } from 'vitest';
import { texts } from '@/app/texts/texts';
import { type MessageContent, TextContent } from '../contents';
import * as kinds from '../contents/kinds';
import { listPreview, previewText, quotePreview } from './previews';

beforeAll(() => texts.use('en'));

describe('a line of the conversation list', () => {
  const untouched = { revoke: false, revoker: '' };

  it.each([
    [kinds.EmojiContent.create({ index: 2014, data: '同意' }), '', '[Agreed]'],
    [kinds.EmojiContent.create({ index: 9001, data: '新表情' }), '', '[新表情]'],
    [kinds.EmojiContent.create(), '', '[Stickers]'],
    [kinds.ImageContent.create(), '[Image]', ''],
    [kinds.SharePostContent.create(), '[Share]', 'Posts'],
    [kinds.OperationContent.create({ text: 'passed' }), '[Service Notice]', 'passed'],
    [kinds.ExchangeContent.create(), '', 'Sent you a photo to swap'],
    [kinds.UnknownContent.create(), '', '[Unsupported Message]'],
  ])('of %j', (body, label, text) => {
    expect(listPreview({ body, extra: untouched }, false)).toEqual({ label, text });
  });

  it('tells of a recalled message nothing else, and of a swap how far it is', () => {
    const line = (body: MessageContent, isOwn: boolean, extra: object) =>
      listPreview({ body, extra: { ...untouched, ...extra } }, isOwn).text;
    expect(line(TextContent.create({ text: 'secret' }), true, { revoke: true })).toBe('Message Recalled');
    expect(line(kinds.ExchangeContent.create(), true, {})).toBe('Sent a photo swap request');
    expect(line(kinds.ExchangeContent.create(), true, { revoker: '17' })).toBe('Swapped photos back');
  });
});

it.each([
  [TextContent.create({ text: 'hi [1003]' }), 'hi [1003]', 'hi [1003]'],
  [kinds.EmojiContent.create({ index: 2014, data: '同意' }), '[Agreed]', '[Agreed]'],
  [kinds.ContactContent.create({ text: 'a number' }), '[Contact Info]', '[Contact Card]'],
  [kinds.OperationContent.create({ title: 'News' }), '[Service Notice]', 'News'],
  [kinds.UnknownContent.create(), '[Unsupported Message]', '[Unsupported Message]'],
])('notifications and quotes have their own words for %j', (content, notice, quote) => {
  expect([previewText(content), quotePreview(content)]).toEqual([notice, quote]);
});
