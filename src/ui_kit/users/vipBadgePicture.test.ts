/*
 * Checks which picture name a badge gets from its level and its flags. The second table adds
 * `white: true` to each row. There a verified VIP has a picture of its own, while without it the
 * verified mark changes nothing for a VIP.
 */
import { describe, expect, it } from 'vitest';
import { vipBadgePicture } from './VipBadge';

describe('vipBadgePicture', () => {
  // Level 10 gives undefined although the user is verified: `verify_icon` is expected for level 0,
  // not as a fallback for an unknown level.
  it.each([
    ['vip_icon_3', 'a VIP', { level: 3 }],
    ['vip_icon_3', 'a verified VIP', { level: 3, verified: true }],
    ['vip_icon', 'a VIP whose level is left out', { level: 3, generic: true }],
    ['verify_icon', 'a verified user', { level: 0, verified: true }],
    [undefined, 'other users', { level: 0 }],
    [undefined, 'an unknown level', { level: 10, verified: true }],
    [undefined, 'a negative level', { level: -1 }],
  ])('returns %s for %s', (picture, _, badge) => {
    expect(vipBadgePicture(badge)).toBe(picture);
  });

  it.each([
    ['vip_white_9', 'a VIP', { level: 9 }],
    ['vip_verify_white_9', 'a verified VIP', { level: 9, verified: true }],
    [
      'vip_verify_white',
      'a verified VIP whose level is left out',
      { level: 1, verified: true, generic: true },
    ],
    ['verify_white', 'a verified user', { level: 0, verified: true }],
  ])('returns the white picture %s for %s', (picture, _, badge) => {
    expect(vipBadgePicture({ ...badge, white: true })).toBe(picture);
  });
});
