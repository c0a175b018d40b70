/*
 * Tests sharing with an AppWorld that is started and ended around each test. The first test sends
 * cards to several people through chatSharesOf and checks the results and the list of recent
 * recipients. The others build a ShareController and replace what lies at the edge of the app: the
 * clipboard, the timing of requests, or WeChat.
 */
import { create } from '@bufbuild/protobuf';
import type { Interceptor } from '@connectrpc/connect';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { FeedPost } from '@/api/client/feed';
import { PlaceCategory } from '@/api/schema/gen/club/v1/club_pb';
import { PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import { ClubStatus } from '@/api/schema/gen/search/v1/search_pb';
import { UserMetaSchema } from '@/api/schema/gen/sns/v1/sns_pb';
import { navigator } from '@/app/navigation/Navigator';
import { ShareClubContent } from '@/im/contents';
import { AppWorld, eventually, type Person } from '@/im/service/testWorld';
import { overlay } from '@/ui_kit/feedback/overlay';
import { chatSharesOf } from './ChatShares';
import { ShareController } from './ShareController';

// Vitest's default limit is 5 seconds for each test. The tests here run on the real clock, so
// their waits take real time.
vi.setConfig({ testTimeout: 30_000 });

let world: AppWorld;
beforeEach(async () => {
  world = await AppWorld.start();
});
afterEach(() => world.end());

const card = ShareClubContent.create({ id: 4, name: '橘猫咖啡' });

/** Cards are only for what is there. */
function cardOfPlace(owner: Person) {
  // The place's required details that don't matter to the tests are left empty.
  const about = { description: '', logo: '', cover: '', phone: '', wechat: '', contacts: [], address: '' };
  const where = { lat: 31.2, lng: 121.4, adminCode: '', category: PlaceCategory.BAR };
  const { name } = card;
  const { clubs } = world.backend;
  // The backend assigns the id, and the returned card uses it, so the card points to a place that
  // exists in this world. Call this only after the world has started.
  const { id } = clubs.create({ name, owner: owner.id, ...about, ...where, status: ClubStatus.NORMAL });
  return ShareClubContent.create({ id, name });
}
/**
 * Converts a person of the test world to the profile that `send` takes. A person with id 7 gets
 * the nickname "user 7".
 */
const metaOf = ({ id, uid }: Person) =>
  create(UserMetaSchema, { userId: id, imUid: uid, nickname: `user ${id}` });

it('sends a card to one after the other, the latest first, and says when somebody doesn’t get it', async () => {
  const [ann, ben, cem, dan] = ['安', '本', '岑', '丹'].map((name) => world.person(name)) as Person[];
  const { services } = await world.startApp(ann!);
  // This hides the module's `card`, whose id is fixed at 4, with a card for a place that the
  // backend knows.
  const card = cardOfPlace(ann!);
  const shares = chatSharesOf(services);
  // Only Ben has a phone that is connected. Sending to Cem succeeds without one.
  const phone = await world.join(ben!);
  expect(await shares.send(metaOf(ben!), card)).toBe(true);
  // The packet may reach the phone after `send` has resolved, so the check is repeated until it
  // holds.
  await eventually(() => expect(phone.packets.some((packet) => 'payload' in packet)).toBe(true));
  expect(await shares.send(metaOf(cem!), card)).toBe(true);
  // The second card to Ben must move him to the front and not list him twice. After sending to
  // Ben, Cem and Ben, the list is Ben, Cem.
  expect(await shares.send(metaOf(ben!), card)).toBe(true);
  expect(shares.recent.users.map(({ userId }) => userId)).toEqual([ben!.id, cem!.id]);

  // The block has to be in place before the card is sent, because it is what makes this `send`
  // resolve to false.
  world.backend.relations.blocks.add(dan!.id, ann!.id);
  expect(await shares.send(metaOf(dan!), card)).toBe(false);
  // Any text will do, so the test doesn't depend on the wording or the language of the message.
  expect(overlay.toast?.text).toBeTruthy();
  // A failed `send` must not add its recipient: Ben and Cem are still the only two.
  expect(shares.recent.users).toHaveLength(2);
});

it('lets nothing out that isn’t approved, and copies a link as a sentence', async () => {
  const { services } = await world.startApp(world.person('安'));
  const link = { subject: '早', content: '', image: 'under review', url: 'https://quon.test/p/1' };
  const explain = vi.fn();
  let isApproved = false;
  let isReachable = false;
  const askLink = async () => (isReachable ? link : undefined);
  const share = new ShareController(services, {
    card: () => card,
    askLink,
    mayLeave: () => isApproved,
    explain,
  });
  const writeText = vi.fn(async (_text: string) => {});
  // This replaces the browser's global navigator. The `navigator` imported above is the app's own
  // object and stays as it is.
  vi.stubGlobal('navigator', { clipboard: { writeText } });
  expect(await share.copyLink()).toBe(false);
  expect(explain).toHaveBeenCalledWith(undefined);
  isReachable = true;
  expect(await share.copyLink()).toBe(false);
  expect(explain).toHaveBeenCalledWith(link);
  isApproved = true;
  // On a slow line the link may come so long after the tap that the browser takes nothing any more.
  vi.stubGlobal('document', Object.assign(new EventTarget(), { execCommand: () => false }));
  writeText.mockRejectedValueOnce(new DOMException('', 'NotAllowedError'));
  expect(await share.copyLink()).toBe(false);
  expect(await share.copyLink()).toBe(true);
  expect(writeText.mock.lastCall![0]).toContain('https://quon.test/p/1');
  vi.unstubAllGlobals();
  for (const layer of navigator.open) navigator.close(layer);
});

it('a link that the phone has from before leaves no longer once its post is kept from others', async () => {
  // Does nothing until a promise that holds requests back is created below. From then on it
  // releases them.
  let answer = () => {};
  let silence = Promise.resolve();
  // Each request waits for the promise that `silence` holds when the request starts, so assigning
  // a pending promise stops later requests without affecting finished ones.
  const waiting: Interceptor = (next) => async (call) => {
    await silence;
    return next(call);
  };
  const { services } = await world.startApp(world.person('安'), { interceptors: [waiting] });
  // `silence` is still resolved here, so publishing goes through without delay.
  const { postId } = (await FeedPost.publish({ content: '早' }))!;
  const open = () => {
    const share = new ShareController(services, {
      card: () => card,
      askLink: () => FeedPost.sharePost(postId),
    });
    share.ready();
    return share;
  };
  const writeText = vi.fn(async (_text: string) => {});
  vi.stubGlobal('navigator', { clipboard: { writeText } });
  expect(await open().copyLink()).toBe(true);

  world.backend.posts.all.patch(postId, { visible: PostVisible.PRIVATE });
  // The executor runs at once, so `answer` is already the new promise's resolve function on the
  // next line.
  silence = new Promise((resolve) => {
    answer = resolve;
  });
  const later = open();
  await eventually(() => expect(later.mayLeave).toBe(true));
  const copying = later.copyLink();
  answer();
  expect([await copying, later.mayLeave]).toEqual([false, false]);
  expect(writeText).toHaveBeenCalledOnce();
  vi.unstubAllGlobals();
});

it('a link leaves for WeChat without a picture that doesn’t come', async () => {
  const { services } = await world.startApp(world.person('安'));
  const shareWebPage = vi.fn(async () => {});
  // The methods are replaced on the device of this test's own app, so no real WeChat is needed.
  Object.assign(services.device.weChat, { isWeChatInstalled: async () => true, shareWebPage });
  // Stands for a picture that never arrives: the promise neither resolves nor rejects.
  const openMedia = () => new Promise<never>(() => {});
  const link = { subject: '早', content: '', image: 'https://cdn.test/1.jpg', url: 'https://quon.test/p/1' };
  const share = new ShareController(
    { ...services, openMedia },
    { card: () => card, askLink: async () => link },
  );
  await share.untilLinked();
  void share.toWeChat('chat');
  await eventually(() => expect(overlay.isWorking).toBe(true));
  await eventually(() => expect(shareWebPage).toHaveBeenCalledOnce());
  expect(overlay.isWorking).toBe(false);
});
