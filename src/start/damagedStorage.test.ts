/*
 * Starts the app with unreadable JSON under the storage keys of one user and checks that each
 * reader then finds nothing instead of throwing. The keys are derived from the names in `readers`,
 * so a new entry there is both damaged and read.
 */
import { expect, it, onTestFinished } from 'vitest';
import type { Services } from '@/app/services';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { submissionsOf } from '@/app/sync/Submissions';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { purchasesOf } from '@/paid/Purchases';
import { postDraftsOf } from '@/post/publish/PostDrafts';
import { CommentDraft } from '@/post/writing/CommentDraft';
import { AppWorld, PhoneStorage } from '@/test/testWorld';

const POST = 10;

/** Reads each value that is stored as JSON. All readers return undefined if the value is missing. */
const readers: Record<string, (services: Services) => unknown> = {
  choices: (services) => mutationQueueOf(services).pendingValue('like', POST),
  answered_choices: (services) => mutationQueueOf(services).userValue('like', POST),
  // `hasPending` is a flag, so `|| undefined` turns its false into the value that the test
  // expects.
  submissions: (services) => submissionsOf(services).hasPending || undefined,
  withheld_posts: (services) => postStoreOf(services).post(POST),
  post_drafts: (services) => postDraftsOf(services).latest,
  [`comment_draft_${POST}`]: (services) => {
    const draft = new CommentDraft(services, services.currentUser.unsentKey('comment_draft', POST));
    // What `ready()` starts is disposed of at once, before the text is read.
    for (const dispose of draft.ready()) dispose();
    return draft.input.text || undefined;
  },
  open_order: async (services) => (await purchasesOf(services).refresh())[0],
};

it('the app starts and connects even if everything in the phone’s storage is damaged', async () => {
  const world = await AppWorld.start();
  onTestFinished(() => world.end());
  const ann = world.person();
  const keys = [
    ...Object.keys(readers).map((name) => `${ann.id}_${name}`),
    `${ann.id}_unfinished_chats`,
    `${ann.uid}_unstored_messages`,
  ];
  // The text breaks off inside a string, so `JSON.parse` throws on it.
  const phoneStorage = Object.assign(new PhoneStorage(), {
    preferences: async () => Object.fromEntries(keys.map((key) => [key, '[["cut o'])),
  });
  const { services } = await world.startApp(ann, { phoneStorage });
  // The name is passed as the message, so a failure tells which reader caused it.
  for (const [name, read] of Object.entries(readers)) expect(await read(services), name).toBeUndefined();
});
