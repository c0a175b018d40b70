import english from '@/app/texts/en.json';
import chinese from '@/app/texts/zh.json';
import { systemAccounts } from '@/im/client/systemAccounts';
import { systemChannelOf } from '@/im/service/systemChannels';
import { nameLabel } from '../formatting';
import { invalidArgument } from '../gateway/errors';

/** Letters of other alphabets that look like ours. */
const lookalikes: Record<string, string> = {
  ...{ ο: 'o', о: 'o', օ: 'o', '0': 'o', υ: 'u', ս: 'u' },
  ...{ ո: 'n', п: 'n', ԛ: 'q' },
};

/** What somebody reads who doesn't look closely. */
function atAGlance(name: string): string {
  const letters = name
    .normalize('NFKD')
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]/gu, '');
  return [...letters].map((letter) => lookalikes[letter] ?? letter).join('');
}

/** What the app calls the product's own accounts. */
const titles = Object.values(systemAccounts).map((account) => systemChannelOf(account)!.title);

/** Whoever has one of these in his name speaks for the product. */
const reserved = [
  ...titles.flatMap((title) => [chinese[title], english[title]]),
  ...['Quon', '客服', '官方', '管理员', 'Customer Service', 'Official', 'Administrator'],
].map(atAGlance);

/** A name as others will read it; refuses an empty one, and those under which only the product writes. */
export function checkNickname(text: string): string {
  const nickname = nameLabel(text);
  if (!nickname) throw invalidArgument('昵称不能为空', 'The nickname is missing');
  const read = atAGlance(nickname);
  if (reserved.some((name) => read.includes(name)))
    throw invalidArgument('该昵称不可使用，请换一个', 'This nickname is reserved, choose another one');
  return nickname;
}
