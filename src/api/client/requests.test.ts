import type { ServiceImpl } from '@connectrpc/connect';
import { beforeEach, expect, it } from 'vitest';
import { Club } from '@/api/schema/gen/club/v1/club_pb';
import { Channel, ChannelType, Conversation, Message, PullMode } from '@/api/schema/gen/im/v1/im_pb';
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

it.each(['1844674407370955161', '-5'])(
  'marking a message as read sends its 64-bit id %s unchanged',
  async (messageId) => {
    expect(await ImMessage.read('quon-9', messageId)).toBe(true);
    expect(requests()).toMatchObject([{ messageId, channelType: ChannelType.ChannelTypePerson }]);
  },
);

it('deleting several messages skips those with invalid ids', async () => {
  const aboveInt64 = '99999999999999999999';
  expect(await ImMessage.delete('quon-9', ['1', 'x', '', aboveInt64, '3'])).toBe(true);
  expect(requests()).toMatchObject([{ messageIds: ['1', '3'] }]);
});

it.each([
  ['recalling a message with an invalid id', () => ImMessage.revoke('quon-9', '12a')],
  ['deleting messages that all have invalid ids', () => ImMessage.delete('quon-9', [''])],
  ['deleting a conversation without an id', () => ImConversation.delete('')],
])('%s sends no request', async (_, call) => {
  expect(await call()).toBe(false);
  expect(requests()).toEqual([]);
});

it('message sequence numbers are sent as 64-bit integers', async () => {
  const pullMode = PullMode.PullModeUp;
  await ImChannel.syncMsg({ channelId: 'a', startMessageSeq: 2, endMessageSeq: 40, limit: 20, pullMode });
  expect(requests()).toMatchObject([{ startMessageSeq: 2n, endMessageSeq: 40n, limit: 20, pullMode }]);
});

it.each([
  ['beyond a pole', { latMin: 95, latMax: 100, lngMin: 0, lngMax: 10 }],
  ['beyond the date line', { latMin: 0, latMax: 100, lngMin: -200, lngMax: -180 }],
])('a search in a map region %s finds nobody, without asking the server', async (_, region) => {
  expect(await Search.queryMapHome(region)).toMatchObject({ userList: [] });
  expect(requests()).toEqual([]);
});

it('a search on the map rounds the bounds of the map region to about a meter', async () => {
  await Search.queryMapHome({ latMin: 1.123456, latMax: 95, lngMin: 0, lngMax: 1, isVip: true });
  expect(requests()).toMatchObject([{ latMin: 1.12346, latMax: 95, isVip: true }]);
});

it('requests that need a position contain the user’s last known position', async () => {
  app.stored.set('location_latitude', 31.2).set('location_longtitude', 121.4);
  await TrackOnline.getAdminCodeByGeo(30);
  await ClubClub.getClubDetail(5);
  expect(requests()).toMatchObject([
    { lat: 30, lng: 121.4 },
    { clubId: 5, latitude: 31.2, longitude: 121.4 },
  ]);
});

it.each([
  ['right', { latitude: 31.2, longitude: 121.4 }],
  ['wrong', { latitude: 121.4, longitude: 31.2 }],
])(
  'a new user’s position is sent correctly even if its coordinates were stored in the %s order',
  async (_, stored) => {
    app.stored.set('location_latitude', stored.latitude).set('location_longtitude', stored.longitude);
    await User.initComplete();
    expect(requests()).toMatchObject([{ Lat: 31.2, Lng: 121.4 }]);
  },
);

it('saving the profile doesn’t send the private album, which has its own request', async () => {
  await User.updateInfo({ nickname: 'Lin', privateAlbum: ['a.jpg'] });
  expect(requests()).toMatchObject([{ nickname: 'Lin', privateAlbum: [] }]);
});

it.each([
  ['https://im.example/chat/2024/a%20b.jpg?width=80', 'chat/2024/a%20b.jpg'],
  ['chat/a.jpg', 'chat/a.jpg'],
])('the content check receives only the path of the chat picture %s', async (imageUrl, objectKey) => {
  await ImriskText.checkChatImage({ channelId: 'c', channelType: 5, detectId: 'd', imageUrl });
  expect(requests()).toMatchObject([{ objectKey, channelType: 0 }]);
});
