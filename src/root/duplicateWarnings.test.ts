import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { NetworkFault } from '@/api/client/FaultyNetwork';
import { PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import { navigator } from '@/app/navigation/Navigator';
import type { Services } from '@/app/services';
import { submissionsOf } from '@/app/sync/Submissions';
import { postDraftsOf } from '@/post/publish/PostDrafts';
import { PublishController } from '@/post/publish/PublishController';
import { advanceClockByOneMinute, commentFields, SubmissionScene } from './testSubmissions';

vi.setConfig({ testTimeout: 30_000 });

let scene: SubmissionScene;
beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  scene = await SubmissionScene.open();
});
afterEach(async () => {
  vi.useRealTimers();
  await scene.world.end();
});

/** Ben writes the first text, notices the wrong character, and corrects it. */
const MISSPELLED = '晚按';
const CORRECTED = '晚安';

/** Opens the page for a new post, and waits until it has restored the latest draft. */
async function openPublishPage(services: Services): Promise<PublishController> {
  const { signal } = new AbortController();
  const page = new PublishController(services, signal, undefined, {
    close() {},
    confirmLeave: async () => 'discard',
  });
  page.ready();
  await vi.waitFor(() => expect(page.draft.input.text).toBe(postDraftsOf(services).latest?.text ?? ''));
  return page;
}

/** Submits the post. The page closes immediately, so this function also waits until the post is sent. */
async function publish(services: Services, page: PublishController): Promise<void> {
  const publishing = vi.spyOn(submissionsOf(services), 'submit');
  await page.submit();
  await publishing.mock.results.at(-1)!.value;
}

/**
 * Publishes a post whose reply doesn't arrive. Returns the page with the restored draft, once the network
 * works again.
 */
async function publishWithoutReply(fault: NetworkFault) {
  const { services, network } = await scene.world.openApp(scene.ben);
  const firstPage = await openPublishPage(services);
  firstPage.draft.input.reset(MISSPELLED);
  network.fault = fault;
  await publish(services, firstPage);
  network.repair();
  return { services, page: await openPublishPage(services) };
}

/** What Ben can do with the restored draft. */
const draftActions = {
  'sent again': publish,
  'corrected and sent'(services: Services, page: PublishController) {
    page.draft.input.reset(CORRECTED);
    return publish(services, page);
  },
  'made private and sent'(services: Services, page: PublishController) {
    page.draft.changeSettings({ visible: PostVisible.PRIVATE });
    return publish(services, page);
  },
  discarded: (_: Services, page: PublishController) => page.leave(),
};

/**
 * Waits for the warning that an earlier version may exist,
 * and closes it. Only the button in the dialog can close it.
 */
async function dismissDuplicateWarning(content: string) {
  await vi.waitFor(() =>
    expect(navigator.top?.props).toMatchObject({ title: '之前的版本可能已经发布', content }),
  );
  expect(navigator.isBlocked).toBe(true);
  navigator.close(navigator.top!);
}

const firstVersion = { content: MISSPELLED, visible: PostVisible.PUBLIC };

it.each([
  ['shows no warning', 'sent again', [firstVersion]],
  ['warns the user', 'corrected and sent', [{ ...firstVersion, content: CORRECTED }, firstVersion]],
  [
    'warns the user',
    'made private and sent',
    [{ ...firstVersion, visible: PostVisible.PRIVATE }, firstVersion],
  ],
  ['warns the user', 'discarded', [firstVersion]],
] as const)('the app %s if the draft of an already published post is %s', async (reaction, act, posts) => {
  const { services, page } = await publishWithoutReply('replies lost');
  advanceClockByOneMinute();
  const acting = draftActions[act](services, page);
  if (reaction === 'warns the user') await dismissDuplicateWarning(MISSPELLED);
  await acting;
  expect(scene.visibleFromBen()).toMatchObject(posts);
  expect(navigator.top).toBeUndefined();
});

it('the app warns that a comment may appear twice if the server’s reply was lost', async () => {
  const { services, network } = await scene.world.openApp(scene.ben);
  const field = commentFields.comment(services, scene.createCommentedPost());
  await services.bans.refresh();
  field.write(MISSPELLED);
  network.fault = 'replies lost';
  await field.send();
  expect(field.read()).toBe(MISSPELLED);
  network.repair();
  advanceClockByOneMinute();
  field.write('！');
  await field.send();
  await dismissDuplicateWarning(MISSPELLED);
  expect(scene.visibleFromBen().map(({ content }) => content)).toEqual([MISSPELLED, `${MISSPELLED}！`]);
  await vi.waitFor(() => expect(submissionsOf(services).hasPending).toBe(false));
});

it('the app doesn’t warn of a duplicate post if the phone was offline at the first attempt', async () => {
  const { services, page } = await publishWithoutReply('offline');
  await draftActions['corrected and sent'](services, page);
  expect(scene.visibleFromBen()).toMatchObject([{ content: CORRECTED }]);
  expect(navigator.top).toBeUndefined();
});
