/*
 * Tests the report controller against a fake server, from the first submission through retries,
 * duplicates and blocking to saved drafts. The simpler tests use `startReports`, whose server
 * object lets a test switch failures on, delay a reply and read what arrived. Tests that depend on
 * what the back end stores run in an `AppWorld` instead. The tests about a change of user hold a
 * promise open, log in user 8 in the meantime and then let the submission go on.
 */
import { Code, ConnectError, type Interceptor } from '@connectrpc/connect';
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import { Post } from '@/api/schema/gen/feed/v1/feed_pb';
import { Sts } from '@/api/schema/gen/third/v1/third_pb';
import { User } from '@/api/schema/gen/user/v1/user_pb';
import { createDeferred } from '@/app/createDeferred';
import { openController } from '@/app/navigation/testPage';
import type { Services } from '@/app/services';
import type { GalleryAsset } from '@/device/gallery';
import { nextUpload, respondToUploads, stubUploads, uploads } from '@/media/upload/fakeUploads';
import { peopleOf } from '@/people/People';
import { startTestApp } from '@/test/startTestApp';
import { AppWorld } from '@/test/testWorld';
import { overlay } from '@/ui_kit/feedback/overlay';
import { ReportController } from './ReportController';
import { type Reason, reasonsOf } from './reasons';

/**
 * `vi.mock` is moved above the imports, so the function it uses has to be created by `vi.hoisted`
 * to exist by then. By default it returns the picture unchanged; a test can replace a single
 * result.
 */
const compressImageToSize = vi.hoisted(() => vi.fn(async (file: Blob) => file));
vi.mock('@/device/pictures/pictures', () => ({ compressImageToSize }));

const reasons = reasonsOf('post');
/**
 * The order of `reasonsOf` matters here: its first two entries are fraud and insult.
 */
const [fraud, insult] = reasons;
/**
 * For a post, only the portrait reason needs evidence, so this finds that one.
 */
const reasonWithEvidence = reasons.find(({ needsEvidence }) => needsEvidence);

const POST_ID = 10;
const USER_ID = 20;

interface ReceivedReport {
  postId: number;
  category: string;
  opinion: string;
}

const credential = { accessKeyId: 'a', accessKeySecret: 'b', securityToken: 'c', expiration: '2999-01-01' };

/** Starts an app whose server records the reports of posts. */
async function startReports() {
  // The handlers below read `isDown` and `delay` anew on each call, so a test can change them
  // after the app has started. Unless a test replaces it, `delay` is already resolved and holds
  // nothing up.
  const server = { isDown: false, reports: [] as ReceivedReport[], delay: Promise.resolve() };
  const { services } = await startTestApp({
    preferences: { token: 'token-7' },
    replies: { profile: { userId: 7, imUid: 'quon-7' } },
    backEnd: (router) => {
      router.service(Sts, { getAliCredential: () => credential });
      router.service(Post, {
        reportPost({ postId, category, opinion }) {
          if (server.isDown) throw new ConnectError('busy', Code.Internal);
          server.reports.push({ postId, category, opinion });
          return {};
        },
      });
      router.service(User, { reportUser: () => server.delay.then(() => ({})) });
    },
  });
  // Creates a new controller each time, so a duplicate can only be recognized by what
  // `SentReports` has put in the store of `services`. The reason may be undefined because `find`
  // may return nothing.
  const submitReport = async (postId: number, reason: Reason | undefined) => {
    const report = new ReportController(services, { kind: 'post', id: postId });
    report.chooseReason(reason);
    report.setDescription('假的');
    await report.submit();
    return report;
  };
  return { services, server, submitReport };
}

describe('a report about a post or user', () => {
  it('keeps its text if sending fails, so that the user can retry', async () => {
    const { server, submitReport } = await startReports();
    server.isDown = true;
    // Sending throws here, so the `finally` block of `submit` resets `isSending`, while the
    // description and the reason stay in the controller for the next attempt.
    const report = await submitReport(POST_ID, fraud);
    expect(report).toMatchObject({ isSubmitted: false, isSending: false, description: '假的' });
    server.isDown = false;
    await report.submit();
    expect(report.isSubmitted).toBe(true);
    // The category is the translated title of the reason, not its text key.
    expect(server.reports).toEqual([{ postId: POST_ID, category: '欺诈 / 诈骗', opinion: '假的' }]);
  });

  it('is sent only once if the user submits the same report twice', async () => {
    const { server, submitReport } = await startReports();
    await submitReport(POST_ID, fraud);
    const repeated = await submitReport(POST_ID, fraud);
    // A repeated report looks like a success to the user, although the server has received only
    // the first one.
    expect(repeated.isSubmitted).toBe(true);
    expect(server.reports).toHaveLength(1);
  });

  it('is sent even if the user has already reported the same post for another reason', async () => {
    const { server, submitReport } = await startReports();
    await submitReport(POST_ID, fraud);
    await submitReport(POST_ID, insult);
    // The reason is part of a report's fingerprint, so the two reports differ even though post and
    // description are the same.
    expect(server.reports).toMatchObject([{ category: '欺诈 / 诈骗' }, { category: '人身攻击 / 辱骂侮辱' }]);
  });

  it('counts as a duplicate only if it matches one of the user’s last ten reports', async () => {
    const { server, submitReport } = await startReports();
    await submitReport(POST_ID, fraud);
    // After the posts 11 to 19 the list holds ten reports, with that on post 10 as the oldest. The
    // report on post 20 pushes it out, so the last report on post 10 is sent again and the server
    // has two of them.
    for (let other = 1; other <= 10; other++) await submitReport(POST_ID + other, fraud);
    await submitReport(POST_ID, fraud);
    expect(server.reports.filter(({ postId }) => postId === POST_ID)).toHaveLength(2);
  });

  it('can’t be sent without a screenshot if the chosen reason requires one', async () => {
    const { server, submitReport } = await startReports();
    // No picture has been added, so `submit` shows the toast and returns before it sets
    // `isSending` or calls the server.
    const report = await submitReport(POST_ID, reasonWithEvidence);
    expect(report.isSubmitted).toBe(false);
    expect(server.reports).toEqual([]);
    expect(overlay.toast?.text).toContain('请上传');
  });

  it('is stored only once, even if the user sends it again after a timeout', async () => {
    const world = await AppWorld.start();
    onTestFinished(() => world.end());
    const timeout = new ConnectError('', Code.DeadlineExceeded);
    // After a timeout, the client closes the connection. A call that has just started on it then fails like
    // this.
    const brokenConnection = new ConnectError('Call ended by the server (RST_STREAM)', Code.Unavailable);
    // The first four responses to `ReportUser` are replaced by these errors in this order. The
    // fifth is the first one to get through.
    const failures = [timeout, timeout, timeout, brokenConnection];
    const loseResponses: Interceptor = (next) => async (call) => {
      // The call is completed before its response is thrown away. The back end has thus handled
      // the report, while the client sees a failure.
      const response = await next(call);
      // For other methods, `&&` stops before `shift`, so they don't use up a failure. Once the
      // list is empty, `shift` returns undefined and the response is passed on.
      const failure = call.method.name === 'ReportUser' && failures.shift();
      if (failure) throw failure;
      return response;
    };
    const { services } = await world.openApp(world.person('安'), { interceptors: [loseResponses] });
    const report = new ReportController(services, { kind: 'user', id: world.person('骗子').id });
    report.chooseReason(fraud);
    report.setDescription('假的');
    await report.submit();
    expect(report.isSubmitted).toBe(false);
    expect(overlay.toast?.text).toContain('超时');
    // The failed attempt wasn't added to `SentReports`, so this one calls the server again. That
    // only one report is stored in the end can't be due to the list of sent reports.
    await report.submit();
    expect(report.isSubmitted).toBe(true);
    expect(world.backend.reports.list()).toHaveLength(1);
  });
});

it('a report about a user also blocks this user if the reporter wants that', async () => {
  const world = await AppWorld.start();
  onTestFinished(() => world.end());
  const [reporter, reported] = [world.person('安'), world.person('骗子')];
  const { services } = await world.openApp(reporter);
  const report = new ReportController(services, { kind: 'user', id: reported.id });
  report.chooseReason(fraud);
  report.setShouldBlock(true);
  await report.submit();
  expect(report.hasBlocked).toBe(true);
  const { blocks } = world.backend.relations;
  // `submit` starts the blocking without waiting for it, so the back end may learn of it only
  // after the submission has ended.
  await vi.waitFor(() => expect(blocks.has(reporter.id, reported.id)).toBe(true));
});

describe('when another user logs in while a report is being sent', () => {
  const logInOther = async ({ currentUser }: Services) => {
    await currentUser.setToken('token-8');
    await currentUser.setUserId(8);
  };

  async function submitWithPicture() {
    // The overlay is shared by the tests in this file. A toast left by an earlier one would make
    // the checks for no toast fail.
    overlay.closeToast();
    stubUploads();
    onTestFinished(() => void vi.unstubAllGlobals());
    const { services, server } = await startReports();
    const report = new ReportController(services, { kind: 'post', id: POST_ID });
    report.chooseReason(fraud);
    const picture: Partial<GalleryAsset> = { path: 'local:a', file: new Blob(['a']) };
    report.evidence.pictures = [picture as GalleryAsset];
    // The running submission is returned inside an object. If the async function returned the
    // promise itself, its caller would have to wait until the submission has ended.
    return { services, server, sending: report.submit() };
  }

  it('the report and its picture aren’t sent in the name of that user once the picture is compressed', async () => {
    const compression = createDeferred<Blob>();
    // This has to be set before the submission starts, because the next call of the mock takes it.
    // The submission then waits at the compression until the test resolves it.
    compressImageToSize.mockReturnValueOnce(compression.promise);
    const { services, server, sending } = await submitWithPicture();
    respondToUploads();
    await logInOther(services);
    compression.resolve(new Blob(['a']));
    await sending;
    expect(uploads).toEqual([]);
    expect(server.reports).toEqual([]);
    expect(overlay.toast).toBeUndefined();
  });

  // The user changes one step later than in the test above: the upload has already started and
  // gets its answer only after the login of user 8.
  it('the report isn’t sent in the name of that user once its picture is uploaded', async () => {
    const { services, server, sending } = await submitWithPicture();
    const upload = await nextUpload();
    await logInOther(services);
    upload.respond(200);
    await sending;
    expect(server.reports).toEqual([]);
    expect(overlay.toast).toBeUndefined();
  });

  it('the reported user isn’t blocked for that user', async () => {
    const { services, server } = await startReports();
    const reply = createDeferred<void>();
    // The reply is held back until user 8 is logged in, so whatever `submit` does after sending
    // happens in the session of the other user.
    server.delay = reply.promise;
    const report = new ReportController(services, { kind: 'user', id: USER_ID });
    report.chooseReason(fraud);
    report.setShouldBlock(true);
    const sending = report.submit();
    await logInOther(services);
    reply.resolve();
    await sending;
    expect(peopleOf(services).get(USER_ID).isBlocking).toBe(false);
  });
});

describe('the text of an unsent report', () => {
  async function writeReport() {
    const { services } = await startTestApp({
      preferences: { token: 'token-7' },
      replies: { profile: { userId: 7 } },
    });
    const openReport = () =>
      openController(() => new ReportController(services, { kind: 'user', id: USER_ID }));
    // The key consists of the user's id, the kind of subject and its id, here
    // `7_report_text_user_20`. It has to match the key that the controller requests in `ready`.
    const storedText = () => services.cache.readMap(`7_report_text_user_${USER_ID}`);
    const page = openReport();
    page.controller.setDescription('假的');
    // The text is saved in the background, so the tests may only go on once it has arrived in the
    // cache.
    await vi.waitFor(async () => expect(await storedText()).toBeDefined());
    return { services, page, openReport, storedText };
  }

  it('is restored after a restart of the app', async () => {
    const { openReport } = await writeReport();
    // The first page is deliberately not ended, because ending it would discard the text, as the
    // last test shows.
    const { controller } = openReport();
    await vi.waitFor(() => expect(controller.description).toBe('假的'));
  });

  it('is restored when the user logs in again after their session has expired', async () => {
    const { services, page, openReport } = await writeReport();
    await services.currentUser.logout({ message: '登录已过期' });
    // The page ends only after the logout. In this order the text has to survive, unlike when a
    // logged-in user closes the page.
    page.end();
    await services.currentUser.setUserId(7);
    // The token differs from the first session. The draft is still found because its key contains
    // only the user's id.
    await services.currentUser.setToken('token-8');
    const { controller } = openReport();
    await vi.waitFor(() => expect(controller.description).toBe('假的'));
  });

  it('is discarded when the user closes the report page', async () => {
    const { page, storedText } = await writeReport();
    page.end();
    await vi.waitFor(async () => expect(await storedText()).toBeUndefined());
  });
});
