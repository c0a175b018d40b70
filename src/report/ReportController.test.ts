import { Code, ConnectError, type Interceptor } from '@connectrpc/connect';
import { expect, it, onTestFinished, vi } from 'vitest';
import { Post } from '@/api/schema/gen/feed/v1/feed_pb';
import { openController } from '@/app/navigation/testPage';
import { AppWorld } from '@/im/service/testWorld';
import { startTestApp } from '@/start/startTestApp';
import { overlay } from '@/ui_kit/feedback/overlay';
import { ReportController } from './ReportController';
import { reasonsOf } from './reasons';

const [fraud, insult] = reasonsOf('post');
const portrait = reasonsOf('post').find(({ needsEvidence }) => needsEvidence);

/** Starts an app whose back end records the reports of posts. */
async function startReports() {
  const server = { isDown: false, reports: [] as string[] };
  const { services } = await startTestApp({
    preferences: { token: 'token-7' },
    replies: { profile: { userId: 7, imUid: 'quon-7' } },
    backEnd: (router) =>
      router.service(Post, {
        reportPost({ postId, category, opinion }) {
          if (server.isDown) throw new ConnectError('busy', Code.Internal);
          server.reports.push(`${postId} ${category} ${opinion}`);
          return {};
        },
      }),
  });
  const submitReport = async (postId: number, reason = fraud) => {
    const report = new ReportController(services, { kind: 'post', id: postId });
    report.chooseReason(reason);
    report.setDescription('假的');
    await report.submit();
    return report;
  };
  return { server, submitReport };
}

it('a report that the server could not process keeps its text and can be submitted again', async () => {
  const { server, submitReport } = await startReports();
  server.isDown = true;
  const report = await submitReport(10);
  expect(report).toMatchObject({ isSubmitted: false, isSending: false, description: '假的' });
  server.isDown = false;
  await report.submit();
  expect(report.isSubmitted).toBe(true);
  expect(server.reports).toEqual(['10 欺诈 / 诈骗 假的']);
});

it('an identical report is sent only once, but one with another reason is sent as well', async () => {
  const { server, submitReport } = await startReports();
  await submitReport(10);
  expect((await submitReport(10)).isSubmitted).toBe(true);
  await submitReport(10, insult);
  expect(server.reports).toEqual(['10 欺诈 / 诈骗 假的', '10 人身攻击 / 辱骂侮辱 假的']);
});

it('an identical report is sent again after ten other ones', async () => {
  const { server, submitReport } = await startReports();
  for (let postId = 10; postId <= 20; postId++) await submitReport(postId);
  await submitReport(10);
  expect(server.reports.filter((text) => text.startsWith('10 '))).toHaveLength(2);
});

it('a report that needs a screenshot is not sent without one', async () => {
  const { server, submitReport } = await startReports();
  expect((await submitReport(30, portrait)).isSubmitted).toBe(false);
  expect(server.reports).toEqual([]);
  await vi.waitFor(() => expect(overlay.toast?.text).toContain('请上传'));
});

it('a report whose responses get lost is filed once, however often the user submits it', async () => {
  const world = await AppWorld.start();
  onTestFinished(() => world.end());
  const timeout = new ConnectError('', Code.DeadlineExceeded);
  // The client closes a connection that is too slow, which also ends the next call on it.
  const broken = new ConnectError('Call ended by the server (RST_STREAM)', Code.Unavailable);
  const failures = [timeout, timeout, timeout, broken];
  const loseResponses: Interceptor = (next) => async (call) => {
    const response = await next(call);
    const failure = call.method.name === 'ReportUser' && failures.shift();
    if (failure) throw failure;
    return response;
  };
  const { services } = await world.openApp(world.person('安'), { interceptors: [loseResponses] });
  const report = new ReportController(services, { kind: 'user', id: world.person('骗子').id });
  report.chooseReason(fraud);
  report.setDescription('假的');
  await report.submit();
  expect([report.isSubmitted, overlay.toast?.text]).toEqual([false, expect.stringContaining('超时')]);
  await report.submit();
  expect([report.isSubmitted, world.backend.reports.list().length]).toEqual([true, 1]);
});

it('the text of a report is restored after a restart or a logout, but not after the page was closed', async () => {
  const { services } = await startTestApp({
    preferences: { token: 'token-7' },
    replies: { profile: { userId: 7 } },
  });
  const open = () => openController(() => new ReportController(services, { kind: 'user', id: 10 }));
  const storedDraft = () => services.cache.readMap('7_report_text_user_10');
  open().controller.setDescription('假的');
  await vi.waitFor(async () => expect(await storedDraft()).toBeDefined());
  const afterRestart = open();
  await vi.waitFor(() => expect(afterRestart.controller.description).toBe('假的'));
  await services.currentUser.logout({ message: '登录已过期' });
  afterRestart.end();
  await services.currentUser.setUserId(7);
  await services.currentUser.setToken('token-8');
  const afterLogin = open();
  await vi.waitFor(() => expect(afterLogin.controller.description).toBe('假的'));
  afterLogin.end();
  await vi.waitFor(async () => expect(await storedDraft()).toBeUndefined());
});
