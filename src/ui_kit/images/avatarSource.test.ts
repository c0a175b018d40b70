/*
 * Checks which picture `avatarSource` picks, first from the avatar alone, then with the signed-in
 * user's current avatar as well.
 */
import { describe, expect, it } from 'vitest';
import { avatarSource, DEFAULT_AVATAR } from './avatarSource';

const oldAvatar = 'https://cdn.quon.test/7_old.jpg';
const newAvatar = 'https://cdn.quon.test/7_new.jpg';

describe('avatarSource', () => {
  // Each row holds the expected source, a description and the input. "somewhere" is neither a
  // system name nor contains "http", so the result is undefined.
  it.each([
    [DEFAULT_AVATAR, 'a user without an avatar', ''],
    [DEFAULT_AVATAR, 'the server’s default avatar', 'https://cdn.quon.test/ui/avatar.jpg'],
    ['assets/source/convo_avatar_cs.svg', 'a system conversation', 'convo_avatar_cs'],
    [oldAvatar, 'another user', oldAvatar],
    [undefined, 'an unknown name', 'somewhere'],
  ])('returns %s for %s', (source, _, avatar) => {
    expect(avatarSource(avatar)).toBe(source);
  });

  it.each([
    ['an outdated avatar', oldAvatar],
    ['the default avatar', ''],
  ])('replaces %s of the signed-in user with their current avatar', (_, avatar) => {
    // The second argument wins even over an empty `avatar`, which alone would give the default.
    expect(avatarSource(avatar, newAvatar)).toBe(newAvatar);
  });
});
