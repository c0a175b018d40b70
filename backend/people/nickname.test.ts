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
])('nobody writes as %s, whom others would take for the house', (name) =>
  expect(() => checkNickname(name)).toThrow(),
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
])('%s is a name of one’s own', (name) => {
  expect(checkNickname(name)).toBe(name);
});
