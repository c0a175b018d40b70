import { apiEnvironment } from '@/api/client/environment';

let last = 0;

/**
 * When a file is uploaded, and a name after its owner and that time. No two files of a phone get the same: the
 * later one would take the place of the other, perhaps in somebody else's chat.
 */
export function nameUpload(): { date: Date; name: string } {
  last = Math.max(Date.now(), last + 1);
  const { userId } = apiEnvironment().session;
  return { date: new Date(last), name: `${userId}_${last}_${Math.floor(Math.random() * 99)}` };
}
