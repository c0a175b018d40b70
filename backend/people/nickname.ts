import english from '@/app/texts/en.json';
import chinese from '@/app/texts/zh.json';
import { systemAccounts } from '@/im/client/systemAccounts';
import { systemChannelOf } from '@/im/service/systemChannels';
import { isBlank } from '@/ui_kit/text/isBlank';
import { cleanName } from '../formatting';
import { invalidArgument } from '../gateway/errors';

/** Each letter with what looks like it: others' letters, small capitals, digits. */
const lookalikes =
  'aᴀаα bʙ cᴄс dᴅԁ eᴇеε fꜰ gɢ hʜһн iɪіιıl1ʟӏ kᴋкκ mᴍм nɴոпη oᴏοоօ0 pᴘрρ qǫԛք rʀг sꜱѕ tᴛтτ uᴜυս vᴠν xх yʏу';
const letters = new Map(
  lookalikes.split(' ').flatMap(([letter = '', ...others]) => others.map((other) => [other, letter])),
);

/** Beside a Latin letter, another alphabet's passes for whichever would make a word there. */
const strangeLetter = /(?:(?<=\p{sc=Latin})|(?=.\p{sc=Latin}))[^\p{sc=Latin}\p{sc=Han}\P{L}]/gu;

/** What somebody reads who doesn't look closely, with "ʔ" for each strange letter. */
function atAGlance(name: string): string {
  const read = (text: string) =>
    [...text.toLowerCase()].map((letter) => letters.get(letter) ?? letter).join('');
  // Some are taken apart by this, others only come out of it.
  return read(read(name.replace(strangeLetter, 'ʔ')).normalize('NFKD')).replace(/[^\p{L}\p{N}]/gu, '');
}

/** What finds one of these at a glance. */
const anyOf = (names: string[]) =>
  names.map((name) => [...atAGlance(name)].map((letter) => `[${letter}ʔ]`).join('')).join('|');

/** What the app calls the product's own accounts. */
const titles = Object.values(systemAccounts).map((account) => systemChannelOf(account)!.title);

/** Whoever has one of these anywhere in his name speaks for the product. */
const names = anyOf([
  ...titles.flatMap((title) => [chinese[title], english[title]]),
  ...['Quon', '客服', '官方', '管理员', '管理員', '系统', '系統'],
  ...['Customer Service', 'Customer Support', 'Official', 'Administrator', 'System Notice', 'System Message'],
]);

/** These speak for it as words of their own: there are supporters, and badminton. */
const words = anyOf(['Admin', 'Support', 'System']);

const reserved = new RegExp(`${names}|^(?:${words})$`, 'u');

/** A capital, a gap or a number ends a word. */
const wordEnd = /(?<=[\p{Ll}\d])(?=\p{Lu})|\d*[^\p{L}\p{N}]+|\d+$/u;

/** A name as others will read it; refuses an empty one, and those under which only the product writes. */
export function checkNickname(text: string): string {
  const nickname = cleanName(text);
  if (isBlank(nickname)) throw invalidArgument('昵称不能为空', 'Enter a nickname');
  const parts = [nickname, ...nickname.split(wordEnd)].map(atAGlance);
  if (parts.some((part) => reserved.test(part)))
    throw invalidArgument('该昵称不可使用，请换一个', 'This nickname is reserved. Choose another one');
  return nickname;
}
