import { beforeEach, expect, it } from 'vitest';
import { navigator } from '@/app/navigation/Navigator';
import type { RouteName } from '@/app/navigation/routeTable';
import { openChannel } from './openChannel';

const load = async () => ({ default: () => null });
const pages: RouteName[] = [
  '/',
  '/convo_convo_group',
  '/convo_convo_person',
  '/convo_message_admin',
  '/convo_message_belike',
  '/convo_message_call',
  '/convo_message_fans',
  '/convo_message_notify',
  '/convo_message_reply',
  '/convo_message_service',
];

beforeEach(async () => {
  navigator.pages.register(pages.map((name) => ({ name, load })));
  await navigator.replaceAll('/');
});

it.each<[channelId: string, channelType: number, RouteName]>([
  ['quon-30', 1, '/convo_message_service'],
  ['quon-43', 1, '/convo_message_notify'],
  ['QUON_ADMIN', 1, '/convo_message_admin'],
  ['QUON_PUSH_CALL', 1, '/convo_message_call'],
  ['QUON_PUSH_FOLLOW', 1, '/convo_message_fans'],
  ['QUON_PUSH_LIKE', 1, '/convo_message_belike'],
  ['QUON_PUSH_REPLY', 1, '/convo_message_reply'],
  ['quon-300', 1, '/convo_convo_person'],
  ['constructor', 1, '/convo_convo_person'],
  ['quon-30', 2, '/convo_convo_group'],
])('the channel %s of type %i opens the page %s', (channelId, channelType, route) => {
  void openChannel({ channelId, channelType });
  expect(navigator.currentRouteName).toBe(route);
});

it('opening a chat that is already open doesn’t add a second page', () => {
  void openChannel({ channelId: 'quon-8', channelType: 1 });
  const { top } = navigator;
  void openChannel({ channelId: 'quon-8', channelType: 1 });
  expect(navigator.top).toBe(top);
});

it('opening a chat replaces the page of the chat that is already open', () => {
  void openChannel({ channelId: 'quon-8', channelType: 1 });
  void openChannel({ channelId: 'quon-9', channelType: 1 });
  expect(navigator.openLayers.map(({ props }) => props.channelID)).toEqual([undefined, 'quon-9']);
});
