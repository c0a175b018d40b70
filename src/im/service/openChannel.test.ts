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

it('opening the same chat again changes nothing, and opening another one replaces it', () => {
  const open = (channelId: string) => openChannel({ channelId, channelType: 1 });
  void open('quon-8');
  const { top } = navigator;
  void open('quon-8');
  expect(navigator.top).toBe(top);
  void open('quon-9');
  expect(navigator.openLayers.map(({ props }) => props.channelID)).toEqual([undefined, 'quon-9']);
});
