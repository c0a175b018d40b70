import type { Locator } from 'playwright-core';
import { control, newUser } from './backEnd';
import { openChat } from './openChat';
import type { Phone, PhoneOptions } from './phone';
import { signedInPhone } from './signIn';

type Account = Awaited<ReturnType<typeof newUser>>;

export interface SharedChat {
  ann: Account;
  ben: Account;
  annsPhone: Phone;
  bensPhone: Phone;
  /** The messages on Ann's phone. */
  annsList: Locator;
  bensList: Locator;
}

/** Opens a chat between two new users on both of their phones. Ann has already written "在吗". */
export async function openSharedChat(options: PhoneOptions = {}): Promise<SharedChat> {
  const [ann, ben] = await Promise.all([newUser({ nickname: '安' }), newUser({ nickname: '本' })]);
  await control('say', { from: ann.userId, to: ben.userId, text: '在吗' });
  const [annsPhone, bensPhone] = await Promise.all([
    signedInPhone(options, ann),
    signedInPhone(options, ben),
  ]);
  const [annsList, bensList] = await Promise.all([
    openChat(annsPhone.page, ben),
    openChat(bensPhone.page, ann),
  ]);
  await bensList.getByText('在吗').waitFor();
  return { ann, ben, annsPhone, bensPhone, annsList, bensList };
}
