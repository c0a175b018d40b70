import { apiEnvironment } from '@/api/client/environment';

let last = 0;

/**
 * Who uploads, and when: no two files of a phone get the same name, or the later one would take the place of the
 * other, perhaps in somebody else's chat.
 */
export function nameUpload(): { date: Date; name: string } {
  last = Math.max(Date.now(), last + 1);
  return { date: new Date(last), name: `${apiEnvironment().session.userId}_${last}` };
}
