import { beforeAll, describe, expect, it } from 'vitest';
import { texts } from '@/app/texts/texts';
import { TextContent } from '../contents';
import * as kinds from '../contents/kinds';
import { listPreview, previewText, quotePreview } from './previews';

beforeAll(() => texts.use('en'));

describe('listPreview', () => {
  const unchanged = { revoke: false, revoker: '' };

  it.each([
    ['a sticker', kinds.EmojiContent.create({ index: 2014, data: '同意' }), '', '[Agreed]'],
    [
      'a sticker that the app doesn’t know',
      kinds.EmojiContent.create({ index: 9001, data: '新表情' }),
      '',
      '[新表情]',
    ],
    ['a sticker without a name', kinds.EmojiContent.create(), '', '[Stickers]'],
    ['a photo', kinds.ImageContent.create(), '[Image]', ''],
    ['a shared post', kinds.SharePostContent.create(), '[Share]', 'Posts'],
    ['a service notice', kinds.OperationContent.create({ text: 'passed' }), '[Service Notice]', 'passed'],
    ['an unsupported message', kinds.UnknownContent.create(), '', '[Unsupported Message]'],
  ])('returns the label and text for %s', (_, body, label, text) => {
    expect(listPreview({ body, extra: unchanged }, false)).toEqual({ label, text });
  });

  it('hides the text of a recalled message', () => {
    const message = { body: TextContent.create({ text: 'secret' }), extra: { ...unchanged, revoke: true } };
    expect(listPreview(message, true)).toEqual({ label: '', text: 'Message Recalled' });
  });

  it.each([
    ['received', { isOwn: false, revoker: '' }, 'Sent you a photo to swap'],
    ['sent', { isOwn: true, revoker: '' }, 'Sent a photo swap request'],
    ['answered', { isOwn: true, revoker: '17' }, 'Swapped photos back'],
  ])('says that a photo swap was %s', (_, { isOwn, revoker }, text) => {
    const message = { body: kinds.ExchangeContent.create(), extra: { ...unchanged, revoker } };
    expect(listPreview(message, isOwn).text).toBe(text);
  });
});

it.each([
  ['a text with a sticker', TextContent.create({ text: 'hi [1003]' }), 'hi [1003]', 'hi [1003]'],
  ['a sticker', kinds.EmojiContent.create({ index: 2014, data: '同意' }), '[Agreed]', '[Agreed]'],
  ['a contact card', kinds.ContactContent.create({ text: 'a number' }), '[Contact Info]', '[Contact Card]'],
  ['a service notice', kinds.OperationContent.create({ title: 'News' }), '[Service Notice]', 'News'],
  ['an unsupported message', kinds.UnknownContent.create(), '[Unsupported Message]', '[Unsupported Message]'],
])('previewText and quotePreview return the texts for %s', (_, content, notice, quote) => {
  expect(previewText(content)).toBe(notice);
  expect(quotePreview(content)).toBe(quote);
});
