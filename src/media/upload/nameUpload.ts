import { apiEnvironment } from '@/api/client/environment';

let lastTime = 0;

/**
 * Names an uploaded file after its owner and the current time. Each name must be unique, because a file with
 * the same name would replace the older one, even in messages that were already sent.
 */
export function nameUpload(): { date: Date; name: string } {
  lastTime = Math.max(Date.now(), lastTime + 1);
  const { userId } = apiEnvironment().session;
  return { date: new Date(lastTime), name: `${userId}_${lastTime}_${Math.floor(Math.random() * 99)}` };
}
