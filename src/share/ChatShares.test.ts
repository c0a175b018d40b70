/*
 * Tests sharing cards in chats with a simulated back end and several people. Each test gets a new
 * world with the sender's app running and a place card that the back end knows. The tests compare
 * the result of `send` with what the recipient's device receives, the recent recipients and the
 * toast.
 */
import { create } from '@bufbuild/protobuf';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { PlaceStatus } from '@/api/client/club';
import { PlaceCategory } from '@/api/schema/gen/club/v1/club_pb';
import { UserMetaSchema } from '@/api/schema/gen/sns/v1/sns_pb';
import { ShareClubContent } from '@/im/contents';
import { AppWorld, eventually, type Person } from '@/test/testWorld';
import { overlay } from '@/ui_kit/feedback/overlay';
import { type ChatShares, chatSharesOf } from './ChatShares';

let world: AppWorld;
let sender: Person;
let shares: ChatShares;
let card: ShareClubContent;

beforeEach(async () => {
  world = await AppWorld.start();
  sender = world.person('安');
  const { services } = await world.startApp(sender);
  shares = chatSharesOf(services);
  card = createPlaceCard();
  // The overlay is shared between tests, so a toast left from an earlier one could satisfy the
  // check for an error.
  overlay.closeToast();
});
afterEach(() => world.end());

/** The back end only delivers cards of places that exist. */
function createPlaceCard(): ShareClubContent {
  const name = '橘猫咖啡';
  const { id } = world.backend.places.create({
    name,
    owner: sender.id,
    status: PlaceStatus.NORMAL,
    category: PlaceCategory.BAR,
    lat: 31.2,
    lng: 121.4,
    adminCode: '',
    address: '',
    description: '',
    logo: '',
    cover: '',
    phone: '',
    wechat: '',
    contacts: [],
  });
  return ShareClubContent.create({ id, name });
}

const partnerOf = ({ id, uid }: Person) =>
  create(UserMetaSchema, { userId: id, imUid: uid, nickname: `user ${id}` });

it('a place that the user shares in a chat is delivered to the recipient', async () => {
  const ben = world.person('本');
  const phone = await world.connectOtherDevice(ben);
  expect(await shares.send(partnerOf(ben), card)).toBe(true);
  const message = expect.objectContaining({ payload: expect.stringContaining(card.name) });
  // The packet may reach the other device after send has resolved, so the check is repeated until
  // it passes.
  await eventually(() => expect(phone.packets).toContainEqual(message));
});

it('the list of recent share recipients contains each recipient once, the latest first', async () => {
  const [ben, cem] = [world.person('本'), world.person('岑')];
  // Sharing with the first person again moves them to the front and adds no second entry: ben,
  // cem, ben ends as ben, cem.
  for (const recipient of [ben, cem, ben]) await shares.send(partnerOf(recipient), card);
  expect(shares.recent.users.map(({ userId }) => userId)).toEqual([ben.id, cem.id]);
});

it('sharing with a user who has blocked the sender shows an error', async () => {
  const dan = world.person('丹');
  world.backend.relations.blocks.add(dan.id, sender.id);
  expect(await shares.send(partnerOf(dan), card)).toBe(false);
  expect(overlay.toast?.text).toBeTruthy();
  // A recipient is remembered only after the card has arrived, so the refused one is missing.
  expect(shares.recent.users).toEqual([]);
});
