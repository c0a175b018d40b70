import type { ServiceImpl } from '@connectrpc/connect';
import { beforeEach, expect, it } from 'vitest';
import { Club } from '@/api/schema/gen/club/v1/club_pb';
import { Channel, Conversation, Message } from '@/api/schema/gen/im/v1/im_pb';
import { Text } from '@/api/schema/gen/imrisk/v1/imrisk_pb';
import { Search as SearchService } from '@/api/schema/gen/search/v1/search_pb';
import { Online } from '@/api/schema/gen/track/v1/track_pb';
import { User as UserService } from '@/api/schema/gen/user/v1/user_pb';
import { ClubClub } from './club';
import { fakeApi } from './fakeApi';
import { ImChannel, ImConversation, ImMessage } from './im';
import { ImriskText } from './imrisk';
import { Search } from './search';
import { TrackOnline } from './track';
import { User } from './user';

let app: ReturnType<typeof fakeApi>;
beforeEach(() => {
  app = fakeApi(({ service }) => {
    for (const desc of [Club, Channel, Conversation, Message, Text, SearchService, Online, UserService]) {
      const answers = desc.methods.map((method) => [method.localName, () => ({})]);
      service(desc, Object.fromEntries(answers) as ServiceImpl<typeof desc>);
    }
  });
});

const requests = () => app.calls.map(({ request }) => request);

it('sends 64-bit message ids unchanged and leaves out invalid ones', async () => {
  const aboveMaxSafeInteger = '1844674407370955161';
  expect(await ImMessage.read('quon-9', aboveMaxSafeInteger)).toBe(true);
  expect(await ImMessage.read('quon-9', '-5')).toBe(true);
  expect(await ImMessage.delete('quon-9', ['1', 'x', '', '99999999999999999999', '3'])).toBe(true);
  expect(requests()).toMatchObject([
    { messageId: aboveMaxSafeInteger, channelType: 1 },
    { messageId: '-5' },
    { messageIds: ['1', '3'] },
  ]);
  expect(await ImMessage.revoke('quon-9', '12a')).toBe(false);
  expect(await ImMessage.delete('quon-9', [''])).toBe(false);
  expect(await ImConversation.delete('')).toBe(false);
  expect(requests()).toHaveLength(3);
});

it('sends sequence numbers as 64-bit integers', async () => {
  await ImChannel.syncMsg({ channelId: 'a', startMessageSeq: 2, endMessageSeq: 40, limit: 20, pullMode: 1 });
  expect(requests()).toMatchObject([{ startMessageSeq: 2n, endMessageSeq: 40n, limit: 20, pullMode: 1 }]);
});

it('requests no map region that is empty within the map’s limits, and sends the bounds of others unchanged', async () => {
  const bounds = { latMin: 95, latMax: 100, lngMin: 0, lngMax: 10 };
  expect(await Search.queryMapHome(bounds)).toMatchObject({ userList: [] });
  expect(await Search.queryMapHome({ ...bounds, latMin: 0, lngMin: -200, lngMax: -180 })).toBeDefined();
  expect(requests()).toEqual([]);
  await Search.queryMapHome({ latMin: 1.123456, latMax: 95, lngMin: 0, lngMax: 1, isVip: true });
  expect(requests()).toMatchObject([{ latMin: 1.12346, latMax: 95, isVip: true }]);
});

it('adds the last known position to requests that need one', async () => {
  app.stored.set('location_latitude', 31.2).set('location_longtitude', 121.4);
  await TrackOnline.getAdminCodeByGeo(30);
  await ClubClub.getClubDetail(5);
  expect(requests()).toMatchObject([
    { lat: 30, lng: 121.4 },
    { clubId: 5, latitude: 31.2, longitude: 121.4 },
  ]);
});

it.each([
  [31.2, 121.4],
  [121.4, 31.2],
])(
  'completes a registration with the right latitude and longitude even if they were stored in the wrong order (%d, %d)',
  async (lat, lng) => {
    app.stored.set('location_latitude', lat).set('location_longtitude', lng);
    await User.initComplete();
    expect(requests()).toMatchObject([{ Lat: 31.2, Lng: 121.4 }]);
  },
);

it('updateInfo doesn’t change the private album', async () => {
  await User.updateInfo({ nickname: 'Lin', privateAlbum: ['a.jpg'] });
  expect(requests()).toMatchObject([{ nickname: 'Lin', privateAlbum: [] }]);
});

it.each([
  ['https://im.example/chat/2024/a%20b.jpg?width=80', 'chat/2024/a%20b.jpg'],
  ['chat/a.jpg', 'chat/a.jpg'],
])('sends only the path of the picture %s when it has to be checked', async (imageUrl, objectKey) => {
  await ImriskText.checkChatImage({ channelId: 'c', channelType: 5, detectId: 'd', imageUrl });
  expect(requests()).toMatchObject([{ objectKey, channelType: 0 }]);
});
