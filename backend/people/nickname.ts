import { systemAccounts } from '@/api/client/systemAccounts';
import english from '@/app/texts/en.json';
import chinese from '@/app/texts/zh.json';
import { systemChannelOf } from '@/im/service/systemChannels';
import { isBlank } from '@/ui_kit/text/isBlank';
import { cleanName } from '../formatting';
import { invalidArgument } from '../gateway/errors';

/** Latin letters, each followed by its lookalikes: foreign letters, small capitals and digits. */
const lookalikes =
  'aᴀаα bʙ cᴄс dᴅԁ eᴇеε fꜰ gɢ hʜһн iɪіιıl1ʟӏ kᴋкκ mᴍм nɴոпη oᴏοоօ0 pᴘрρ qǫԛք rʀг sꜱѕ tᴛтτ uᴜυս vᴠν xх yʏу';
const letters = new Map(
  lookalikes.split(' ').flatMap(([letter = '', ...others]) => others.map((other) => [other, letter])),
);

/** Matches letters of other alphabets next to Latin ones. Such a letter could pass for any Latin letter. */
const foreignLetter = /(?:(?<=\p{sc=Latin})|(?=.\p{sc=Latin}))[^\p{sc=Latin}\p{sc=Han}\P{L}]/gu;

/** Reduces a name to a skeleton that is equal for lookalike names. "ʔ" stands for any letter. */
function skeletonOf(name: string): string {
  const read = (text: string) =>
    [...text.toLowerCase()].map((letter) => letters.get(letter) ?? letter).join('');
  // Replace lookalikes before `normalize`, which splits some of them into several letters, and again
  // afterwards, because it turns other characters into lookalikes.
  return read(read(name.replace(foreignLetter, 'ʔ')).normalize('NFKD')).replace(/[^\p{L}\p{N}]/gu, '');
}

/**
 * Returns a regular expression for these names and their lookalikes. Apply it to the result of `skeletonOf`.
 */
const anyOf = (names: string[]) =>
  names.map((name) => [...skeletonOf(name)].map((letter) => `[${letter}ʔ]`).join('')).join('|');

/** The text keys for the names of the system accounts. */
const titles = Object.values(systemAccounts).map((account) => systemChannelOf(account)!.title);

/** No nickname may contain any of these. */
const names = anyOf([
  ...titles.flatMap((title) => [chinese[title], english[title]]),
  ...['Quon', '客服', '官方', '管理员', '管理員', '系统', '系統'],
  ...['Customer Service', 'Customer Support', 'Official', 'Administrator', 'System Notice', 'System Message'],
]);

/** No nickname may contain any of these as a separate word. Parts of a word are fine: "badminton". */
const words = anyOf(['Admin', 'Support', 'System']);

const reserved = new RegExp(`${names}|^(?:${words})$`, 'u');

/** Splits a nickname into words: "BestSupport24" contains "Best" and "Support". */
const wordEnd = /(?<=[\p{Ll}\d])(?=\p{Lu})|\d*[^\p{L}\p{N}]+|\d+$/u;

/**
 * Returns the nickname as others will see it. Throws an error if it is empty or resembles an official
 * account's name.
 */
export function checkNickname(text: string): string {
  const nickname = cleanName(text);
  if (isBlank(nickname)) throw invalidArgument('昵称不能为空', 'Enter a nickname');
  const parts = [nickname, ...nickname.split(wordEnd)].map(skeletonOf);
  if (parts.some((part) => reserved.test(part)))
    throw invalidArgument('该昵称不可使用，请换一个', 'This nickname is reserved. Choose another one');
  return nickname;
}
