import { describe, expect, it } from 'vitest';
import { vipBadgePicture } from './VipBadge';

describe('vipBadgePicture', () => {
  it.each([
    { user: 'a VIP', badge: { level: 3 }, picture: 'vip_icon_3' },
    { user: 'a verified VIP', badge: { level: 3, verified: true }, picture: 'vip_icon_3' },
    { user: 'a VIP, without the level', badge: { level: 3, generic: true }, picture: 'vip_icon' },
    { user: 'a verified user', badge: { level: 0, verified: true }, picture: 'verify_icon' },
    { user: 'other users', badge: { level: 0 }, picture: undefined },
    { user: 'an unknown level', badge: { level: 10, verified: true }, picture: undefined },
    { user: 'a negative level', badge: { level: -1 }, picture: undefined },
  ])('is $picture for $user', ({ badge, picture }) => {
    expect(vipBadgePicture(badge)).toBe(picture);
  });

  it.each([
    { user: 'a VIP', badge: { level: 9 }, picture: 'vip_white_9' },
    { user: 'a verified VIP', badge: { level: 9, verified: true }, picture: 'vip_verify_white_9' },
    {
      user: 'a verified VIP, without the level',
      badge: { level: 1, verified: true, generic: true },
      picture: 'vip_verify_white',
    },
    { user: 'a verified user', badge: { level: 0, verified: true }, picture: 'verify_white' },
  ])('in white is $picture for $user', ({ badge, picture }) => {
    expect(vipBadgePicture({ ...badge, white: true })).toBe(picture);
  });
});
