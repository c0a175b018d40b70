import { beforeAll, describe, expect, it } from 'vitest';
import { texts } from '@/app/texts/texts';
import { type MessageContent, TextContent } from '../contents';
import * as kinds from '../contents/kinds';
import { listPreview, previewText, quotePreview } from './previews';

beforeAll(() => texts.use('en'));

describe('listPreview', () => {
  const unchanged = { revoke: false, revoker: '' };

  it.each([
    [kinds.EmojiContent.create({ index: 2014, data: '同意' }), '', '[Agreed]'],
    [kinds.EmojiContent.create({ index: 9001, data: '新表情' }), '', '[新表情]'],
    [kinds.EmojiContent.create(), '', '[Stickers]'],
    [kinds.ImageContent.create(), '[Image]', ''],
    [kinds.SharePostContent.create(), '[Share]', 'Posts'],
    [kinds.OperationContent.create({ text: 'passed' }), '[Service Notice]', 'passed'],
    [kinds.ExchangeContent.create(), '', 'Sent you a photo to swap'],
    [kinds.UnknownContent.create(), '', '[Unsupported Message]'],
  ])('returns the label and text for %j', (body, label, text) => {
    expect(listPreview({ body, extra: unchanged }, false)).toEqual({ label, text });
  });

  it('hides the text of a recalled message, and shows the state of a photo swap', () => {
    const previewOf = (body: MessageContent, isOwn: boolean, extra: object) =>
      listPreview({ body, extra: { ...unchanged, ...extra } }, isOwn).text;
    expect(previewOf(TextContent.create({ text: 'secret' }), true, { revoke: true })).toBe(
      'Message Recalled',
    );
    expect(previewOf(kinds.ExchangeContent.create(), true, {})).toBe('Sent a photo swap request');
    expect(previewOf(kinds.ExchangeContent.create(), true, { revoker: '17' })).toBe('Swapped photos back');
  });
});

it.each([
  [TextContent.create({ text: 'hi [1003]' }), 'hi [1003]', 'hi [1003]'],
  [kinds.EmojiContent.create({ index: 2014, data: '同意' }), '[Agreed]', '[Agreed]'],
  [kinds.ContactContent.create({ text: 'a number' }), '[Contact Info]', '[Contact Card]'],
  [kinds.OperationContent.create({ title: 'News' }), '[Service Notice]', 'News'],
  [kinds.UnknownContent.create(), '[Unsupported Message]', '[Unsupported Message]'],
])('previewText and quotePreview return the texts for %j', (content, notice, quote) => {
  expect([previewText(content), quotePreview(content)]).toEqual([notice, quote]);
});
