import type { Backend } from '../backend';
import { removeUploads } from '../media/files';

/** Deletes an account with its uploads and notices, and logs its user out on all devices. */
export function deleteAccount(backend: Backend, userId: number): void {
  const { users, notices, sessions, messenger, now } = backend;
  users.clear(userId, now());
  removeUploads(backend, userId);
  notices.removeAll(userId);
  sessions.endAll(userId);
  messenger.disconnect(userId);
}
