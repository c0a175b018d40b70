import { beforeEach, expect, it } from 'vitest';
import { systemAccounts } from '@/api/client/systemAccounts';
import { navigator } from '@/app/navigation/Navigator';
import type { RouteName } from '@/app/navigation/routeTable';
import { ChannelType } from '@/im/client/store/records';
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

it.each<[chat: string, RouteName, channelId: string, channelType?: number]>([
  ['with customer service', '/convo_message_service', systemAccounts.support],
  ['with notices about reviews', '/convo_message_notify', systemAccounts.reviews],
  ['with announcements', '/convo_message_admin', systemAccounts.admin],
  ['with notices about Sparkles (paid promotions)', '/convo_message_call', systemAccounts.sparkles],
  ['with notices about new followers', '/convo_message_fans', systemAccounts.followers],
  ['with notices about likes', '/convo_message_belike', systemAccounts.likes],
  ['with notices about replies', '/convo_message_reply', systemAccounts.replies],
  ['with a user', '/convo_convo_person', `${systemAccounts.support}0`],
  ['with a user whose id is a property name', '/convo_convo_person', 'constructor'],
  ['of a group', '/convo_convo_group', systemAccounts.support, ChannelType.group],
])('a chat %s opens on the page %s', (_, route, channelId, channelType = ChannelType.person) => {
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
