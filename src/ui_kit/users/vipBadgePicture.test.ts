import { expect, it } from 'vitest';
import { vipBadgePicture } from './VipBadge';

it.each([
  [{ level: 3 }, 'vip_icon_3'],
  [{ level: 3, verified: true }, 'vip_icon_3'],
  [{ level: 3, generic: true }, 'vip_icon'],
  [{ level: 9, white: true }, 'vip_white_9'],
  [{ level: 9, white: true, verified: true }, 'vip_verify_white_9'],
  [{ level: 1, white: true, verified: true, generic: true }, 'vip_verify_white'],
  [{ level: 0 }, undefined],
  [{ level: 0, verified: true }, 'verify_icon'],
  [{ level: 0, verified: true, white: true }, 'verify_white'],
  [{ level: 10, verified: true }, undefined],
  [{ level: -1 }, undefined],
])('vipBadgePicture(%o) is %s', (props, picture) => expect(vipBadgePicture(props)).toBe(picture));
