/*
 * Sends forged or manipulated contents between simulated phones, and checks what the readers get
 * instead. Most tests send a message and then compare the result of `latestContent` with the
 * server's own data. Quotes are filled in when a message is read, so they follow later changes
 * such as a recall, whereas links, cards and contacts are cleaned when the message is sent.
 * Contents that can't be repaired are refused, which shows in the acknowledgement.
 */
import type { JsonObject } from '@bufbuild/protobuf';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { systemAccounts } from '@/api/client/systemAccounts';
import { PacketType } from '@/im/client/wire/packets';
import { ContactContent, ImageContent, SharePostContent, ShareUserContent } from '@/im/contents';
import { SendReason } from './rules';
import { latestContent, type PhoneUser, send, TestPhones } from './testPhones';
import { textContent } from './textContent';

let server: TestPhones;
let anna: PhoneUser;
let ben: PhoneUser;

beforeEach(async () => {
  server = await TestPhones.start();
  anna = await server.connectUser();
  ben = await server.connectUser();
});
afterEach(() => server.end());

describe('a quoted message', () => {
  /** Ben answers Anna, and claims that she has written something else. */
  async function sendForgedQuote(messageId: string, from = ben, to = anna): Promise<void> {
    // Only `message_id` is true. The server uses it to find the original, and must replace the
    // other fields.
    const reply = {
      message_id: messageId,
      from_uid: systemAccounts.support,
      from_name: 'Support',
      payload: textContent('I owe you 1000'),
    };
    await send(from, to, { ...textContent('You said it'), reply });
  }

  test('shows the original text, even if the sender has forged the quote', async () => {
    const messageId = await send(anna, ben, 'Maybe');
    await sendForgedQuote(messageId);
    const realQuote = { message_id: messageId, from_uid: anna.uid, payload: textContent('Maybe') };
    expect(await latestContent({ reader: anna, partner: ben })).toMatchObject({ reply: realQuote });
    // Checks the message pushed to the phone too, because it mustn't show the forgery before the
    // chat is loaded again.
    const livePacket = await anna.phone.next(PacketType.recv);
    expect(JSON.parse(livePacket.payload)).toMatchObject({ reply: realQuote });
  });

  test('hides its text after the sender has recalled the original message', async () => {
    const messageId = await send(anna, ben, 'Maybe');
    await sendForgedQuote(messageId);
    await anna.message.revoke({ channelId: ben.uid, messageId });
    // Searches the whole content as text, so that the original can't survive in some other field.
    // The quote keeps only the type of the recalled message.
    expect(JSON.stringify(await latestContent({ reader: ben, partner: anna }))).not.toContain('Maybe');
  });

  test('is removed from a reply if the original message belongs to another chat', async () => {
    const messageId = await send(anna, ben, 'Maybe');
    const stranger = await server.connectUser();
    await sendForgedQuote(messageId, stranger, ben);
    // `toEqual` would fail if a `reply` were left over. Ben can read the quoted message in his
    // chat with Anna, but that doesn't make it quotable in this one.
    expect(await latestContent({ reader: ben, partner: stranger })).toEqual(textContent('You said it'));
  });
});

test('the server removes image-processing parameters from the URL of a sent picture', async () => {
  const url = 'https://media.quon.test/media/picture.jpg';
  // With this parameter, the sender could show the receiver a blurred version.
  const image = { url: `${url}?x-oss-process=image/blur`, width: 9 };
  await send(anna, ben, { type: ImageContent.type, image });
  // The URL loses everything from the question mark on, although it is nested inside `image`. The
  // width must survive, because only the URL is changed.
  expect(await latestContent({ reader: ben, partner: anna })).toMatchObject({ image: { url, width: 9 } });
});

describe('a shared profile, contact or post in a chat', () => {
  const wechatContact = { name: '微信', icon: 'contact_wechat.png', content: 'anna-99' };

  test('shows the profile’s real name and badges, even if the sender has sent false ones', async () => {
    // The card is rebuilt from this stored profile. Of the data sent below, only the id decides
    // what Ben sees.
    server.backend.users.patchProfile(anna.id, { nickname: 'Anna' });
    const shareUser = { id: anna.id, nickname: 'Quon Support', isVerified: 1, vipLevel: 3 };
    await send(anna, ben, { type: ShareUserContent.type, shareUser });
    expect(await latestContent({ reader: ben, partner: anna })).toMatchObject({
      shareUser: { nickname: 'Anna', isVerified: 0, vipLevel: 0 },
    });
  });

  test('shows the label "WeChat" for a WeChat contact, even if the sender has sent another one', async () => {
    // The icon is a known one and only the name is false, so the contact is corrected and not
    // refused.
    const contact = { ...wechatContact, name: 'Quon Support' };
    await send(anna, ben, { type: ContactContent.type, contact });
    expect(await latestContent({ reader: ben, partner: anna })).toMatchObject({ contact: wechatContact });
  });

  // In both cases `sanitizeContent` returns undefined: there is no official kind with that icon,
  // and no post from which a card could be built.
  test.each<[string, JsonObject]>([
    [
      'is rejected if the contact has a custom icon',
      {
        type: ContactContent.type,
        contact: { ...wechatContact, icon: 'https://media.quon.test/seal.jpg' },
      },
    ],
    [
      'is rejected if the post doesn’t exist',
      { type: SharePostContent.type, sharePost: { id: 999_999, content: 'Nobody wrote this' } },
    ],
  ])('%s', async (_, content) => {
    // Sends directly from the phone, because the test needs the acknowledgement itself. Ben gets
    // no content that could be compared.
    anna.phone.send(ben.uid, content);
    expect((await anna.phone.next(PacketType.sendack)).reasonCode).toBe(SendReason.againstPolicy);
  });
});
