import { runInAction } from 'mobx';
import { retryOnReconnect } from '@/api/client/retryOnReconnect';
import { TrackOnline } from '@/api/client/track';
import { User } from '@/api/client/user';
import type { Services } from '@/app/services';
import { referencedFiles } from '@/app/stores/referencedFiles';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { submissionsOf } from '@/app/sync/Submissions';
import { checkAppVersionAtStart } from '@/appUpdate/appUpdate';
import { purchasesOf } from '@/paid/Purchases';
import { blockListOf } from '@/people/BlockList';
import { restoreDraftOnRefusal } from '@/profile/edit/restoreDraftOnRefusal';
import { switchesOf } from '@/settings/switches/AccountSwitches';
import { locateUser } from './locateUser';

interface StartTask {
  run(services: Services): Promise<unknown>;
  /** The following tasks wait until this one has finished. */
  isAwaited?: boolean;
}

/** Tasks that start in this order when a signed-in user reaches the root screen. */
const tasks: StartTask[] = [
  { run: trackProfileChanges },
  { run: finishSubmissions },
  // Load the block list and the switches before the messages, because the chats depend on both.
  { run: (services) => blockListOf(services).refresh() },
  { run: (services) => switchesOf(services).refresh() },
  { isAwaited: true, run: ({ im }) => im.ensureStarted() },
  // Send the changes from earlier runs of the app only now that the message database is open. If the server
  // refuses to delete a message, for example, the message must reappear there.
  { run: (services) => mutationQueueOf(services).flush() },
  { run: () => TrackOnline.saveDataWithProvinceCode() },
  { run: locateUser },
  { run: checkAppVersionAtStart },
  { run: (services) => purchasesOf(services).refresh() },
  { run: ({ push }) => push.initPushService() },
  { run: ({ bans }) => bans.refresh() },
  {
    run: ({ device, currentUser }) => device.crashReporting.setUserId({ userId: String(currentUser.userId) }),
  },
  { run: ({ device }) => device.keepStorage() },
  { run: async (services) => services.device.gallery.tidy(await referencedFiles(services)) },
  { run: ({ cache }) => cache.evictExpired() },
];

/** Wait this long before reloading the profile: right after a change, the server may return the old one. */
const PROFILE_DELAY_MS = 1000;

/**
 * Shows a changed nickname immediately, and reloads the profile once the server has answered. Keeps refused
 * changes as a draft.
 */
async function trackProfileChanges(services: Services): Promise<void> {
  restoreDraftOnRefusal(services);
  const mutationQueue = mutationQueueOf(services);
  const { currentUser } = services;
  mutationQueue.subscribe('profile', (_, { nickname }) => {
    if (nickname) runInAction(() => Object.assign(currentUser.profile, { nickname }));
  });
  // `getInfo` updates the cached copy that the profile editor shows first.
  const reload = () => Promise.all([currentUser.refreshCurrentUserIfSet(), User.getInfo()]);
  mutationQueue.onSettled('profile', () => setTimeout(reload, PROFILE_DELAY_MS));
}

/** Loads the code for submissions only if a submission is unfinished. */
async function finishSubmissions(services: Services): Promise<void> {
  if (!submissionsOf(services).hasPending) return;
  const { resumeSubmissions } = await import('./resumeSubmissions').catch((error) => {
    retryOnReconnect(() => void finishSubmissions(services).catch(services.reportError));
    throw error;
  });
  await resumeSubmissions(services);
}

/** Starts all tasks, even if one of them fails. Stops when the user logs out. */
export async function runStartTasks(services: Services): Promise<void> {
  const { signal } = services.currentUser.session;
  for (const { run, isAwaited } of tasks) {
    if (signal.aborted) return;
    const running = run(services).catch(services.reportError);
    if (isAwaited) await running;
  }
}
