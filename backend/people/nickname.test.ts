/*
 * Tests `checkNickname` from both sides: disguised official names must throw, while ordinary names
 * that merely resemble them must pass.
 */
import { expect, it } from 'vitest';
import { checkNickname } from './nickname';

it.each([
  'Qᴜᴏɴ Support',
  'ǫᴜᴏɴ',
  'Ԛuоn',
  '𝐐𝐮𝟎𝐧',
  'q.u.o.n',
  'ОfficiаI',
  '系统通知',
  '系 統 消息',
  '官方客服',
  'Քuon',
  'Քսօո',
  'Q?uon',
  'Аԁміп',
  'Ádmin',
  'Admin1',
  'Supp0rt',
  'Support Li',
  'SystemTeam',
])('the nickname %s is rejected because it looks like an official account', (name) =>
  expect(() => checkNickname(name)).toThrow('该昵称不可使用'),
);

it.each([
  '木野',
  'Illy',
  'Systemic Bliss',
  'Олег',
  'Албания',
  'Νίκος',
  'Quinn',
  'Adminah',
  'badminton 24',
  'Simon Supporter',
  'Annღ',
  '이준Lee',
])('the nickname %s is allowed', (name) => {
  // Also proves that the name comes back unchanged, not as its skeleton.
  expect(checkNickname(name)).toBe(name);
});
