/*
 * Checks what happens to a comment whose sending was cut off by the end of the app. A first app
 * writes and sends the text with a network that never completes the call; a second app on the same
 * `PhoneStorage` resends it through `resumeSubmissions`. The test holds back the server's answer,
 * types into the reopened field meanwhile, and then compares the field and the visible comments.
 */
import { Code, ConnectError, type Interceptor } from '@connectrpc/connect';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createDeferred } from '@/app/createDeferred';
import { submissionsOf } from '@/app/sync/Submissions';
import { PhoneStorage } from '@/test/testWorld';
import { resumeSubmissions } from './resumeSubmissions';
import { commentFields, SubmissionScene } from './testSubmissions';

vi.setConfig({ testTimeout: 30_000 });

let scene: SubmissionScene;
beforeEach(async () => {
  // Fakes `Date` alone. Real timers keep running, which polling with `vi.waitFor` relies on.
  vi.useFakeTimers({ toFake: ['Date'] });
  scene = await SubmissionScene.open();
});
afterEach(async () => {
  vi.useRealTimers();
  await scene.world.end();
});

const outcomes = [
  ['is accepted', 'doesn’t return to its text field'],
  ['is refused', 'returns to its text field'],
  ['gets no response', 'returns to its text field'],
] as const;
const fieldNames = ['comment', 'quick reply'] as const;
/**
 * Two fields times three outcomes give six cases, each a flat tuple such as `['comment', 'is
 * refused', 'returns to its text field']`.
 */
const fieldOutcomes = fieldNames.flatMap((kind) => outcomes.map((outcome) => [kind, ...outcome] as const));

it.each(fieldOutcomes)(
  'text resent after a restart returns to its text field only if sending fails: a %s that %s',
  async (kind, outcome, effect) => {
    const post = scene.createCommentedPost();
    const phoneStorage = new PhoneStorage();
    const first = await scene.world.openApp(scene.ben, { phoneStorage });
    await first.services.bans.refresh();
    const field = commentFields[kind](first.services, post);
    field.write('在');
    first.network.fault = 'killed';
    // Not awaited, because the killed network leaves the sending unfinished. The next line waits
    // until the submission is pending instead.
    void field.send();
    await vi.waitFor(() => expect(submissionsOf(first.services).hasPending).toBe(true));

    const answer = createDeferred();
    // Holds `Publish` back until the test has typed into the field, and lets other calls pass.
    const answerLate: Interceptor = (next) => async (call) => {
      if (call.method.name !== 'Publish') return next(call);
      await answer.promise;
      if (outcome === 'is accepted') return next(call);
      throw new ConnectError(outcome, outcome === 'is refused' ? Code.InvalidArgument : Code.Unavailable);
    };
    const { services } = await scene.world.openApp(scene.ben, { phoneStorage, interceptors: [answerLate] });
    const resuming = resumeSubmissions(services);
    const reopenedField = commentFields[kind](services, post);
    expect(reopenedField.read()).toBe('');
    reopenedField.write('吗');
    answer.resolve();
    await resuming;
    const isRestored = effect === 'returns to its text field';
    // A restored text goes in front of what was typed meanwhile: `在` and `吗` become `在吗`, so
    // neither is lost.
    expect(reopenedField.read()).toBe(isRestored ? '在吗' : '吗');
    expect(scene.visibleFromBen()).toHaveLength(isRestored ? 0 : 1);
  },
);
