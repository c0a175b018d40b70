import { expect, it } from 'vitest';
import { avatarSource, DEFAULT_AVATAR } from './avatarSource';

it.each([
  ['', undefined, DEFAULT_AVATAR],
  ['https://cdn.quon.test/ui/avatar.jpg', undefined, DEFAULT_AVATAR],
  ['convo_avatar_cs', undefined, 'assets/source/convo_avatar_cs.svg'],
  ['https://cdn.quon.test/7_old.jpg', undefined, 'https://cdn.quon.test/7_old.jpg'],
  ['https://cdn.quon.test/7_old.jpg', 'https://cdn.quon.test/7_new.jpg', 'https://cdn.quon.test/7_new.jpg'],
  ['somewhere', undefined, undefined],
])('avatarSource("%s", %s) is %s', (avatar, ownNewest, source) =>
  expect(avatarSource(avatar, ownNewest)).toBe(source),
);
