import { runInAction } from 'mobx';
import { TrackOnline } from '@/api/client/track';
import { retryOnReconnect } from '@/api/client/untilReachable';
import { User } from '@/api/client/user';
import type { Services } from '@/app/services';
import { referencedFiles } from '@/app/stores/referencedFiles';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { submissionsOf } from '@/app/sync/Submissions';
import { purchasesOf } from '@/paid/Purchases';
import { keepRefusedProfile } from '@/profile/edit/keepRefusedProfile';
import { checkAppVersionAtStart } from '@/settings/appUpdate/appUpdate';
import { switchesOf } from '@/settings/switches/AccountSwitches';
import { locateUser } from './locateUser';

interface StartTask {
  run(services: Services): Promise<unknown>;
  /** The tasks after it need its result. */
  first?: boolean;
}

/** What begins once the signed-in user reaches the root screen, in this order. */
const tasks: StartTask[] = [
  { run: flushMutations },
  { run: finishSubmissions },
  { first: true, run: ({ im }) => im.ensureStarted() },
  { run: () => TrackOnline.saveDataWithProvinceCode() },
  { run: locateUser },
  { run: checkAppVersionAtStart },
  // They are asked for with every sync, and the first one is still to come.
  { run: async (services) => switchesOf(services) },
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

/** The back end needs a moment before it tells the new profile. */
const PROFILE_DELAY = 1000;

/**
 * What the user saves of his profile shows at once, also when he comes back before the server has heard it. Once it has,
 * or has refused, its word counts.
 */
async function flushMutations(services: Services): Promise<void> {
  const mutationQueue = mutationQueueOf(services);
  const { currentUser } = services;
  const refresh = () => Promise.all([currentUser.refreshCurrentUserIfSet(), User.getInfo()]);
  mutationQueue.subscribe('profile', (_, { nickname }) => {
    if (nickname) runInAction(() => Object.assign(currentUser.profile, { nickname }));
  });
  keepRefusedProfile(services);
  mutationQueue.onSettled('profile', () => setTimeout(refresh, PROFILE_DELAY));
  await mutationQueue.flush();
}

/** Most starts have nothing to go on with, and needn't load the code for it. */
async function finishSubmissions(services: Services): Promise<void> {
  if (!submissionsOf(services).hasPending) return;
  const { resumeSubmissions } = await import('./resumeSubmissions').catch((error) => {
    retryOnReconnect(() => void finishSubmissions(services).catch(services.reportError));
    throw error;
  });
  await resumeSubmissions(services);
}

/** One task that fails leaves the others as they are. */
export async function runStartTasks(services: Services): Promise<void> {
  for (const { run, first } of tasks) {
    const running = run(services).catch(services.reportError);
    if (first) await running;
  }
}
