import { describe, expect, it } from 'vitest';
import { avatarSource, DEFAULT_AVATAR } from './avatarSource';

const oldAvatar = 'https://cdn.quon.test/7_old.jpg';
const newAvatar = 'https://cdn.quon.test/7_new.jpg';

describe('avatarSource', () => {
  it.each([
    { kind: 'a user without an avatar', avatar: '', source: DEFAULT_AVATAR },
    {
      kind: 'the server’s default avatar',
      avatar: 'https://cdn.quon.test/ui/avatar.jpg',
      source: DEFAULT_AVATAR,
    },
    {
      kind: 'a system conversation',
      avatar: 'convo_avatar_cs',
      source: 'assets/source/convo_avatar_cs.svg',
    },
    { kind: 'another user', avatar: oldAvatar, source: oldAvatar },
    { kind: 'an unknown name', avatar: 'somewhere', source: undefined },
  ])('returns $source for $kind', ({ avatar, source }) => {
    expect(avatarSource(avatar)).toBe(source);
  });

  it('returns the newest avatar of the signed-in user', () => {
    expect(avatarSource(oldAvatar, newAvatar)).toBe(newAvatar);
  });
});
