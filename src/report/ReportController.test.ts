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

it('keeps what was written until the back end has it, and sends the same complaint once', async () => {
  const sent: string[] = [];
  let isBusy = true;
  const { services } = await startTestApp({
    preferences: { token: 'token-7' },
    replies: { profile: { userId: 7, imUid: 'quon-7' } },
    backEnd: (router) =>
      router.service(Post, {
        reportPost({ postId, category, opinion }) {
          if (isBusy) throw new ConnectError('busy', Code.Internal);
          sent.push(`${postId} ${category} ${opinion}`);
          return {};
        },
      }),
  });
  const open = (id: number) => {
    const report = new ReportController(services, { kind: 'post', id });
    report.choose(fraud);
    report.describe('假的');
    return report;
  };
  const report = open(10);
  await report.submit();
  expect(report).toMatchObject({ isSubmitted: false, isSending: false, description: '假的' });
  isBusy = false;
  await report.submit();
  expect(report.isSubmitted).toBe(true);
  const again = open(10);
  await again.submit();
  expect(again.isSubmitted).toBe(true);
  expect(sent).toEqual(['10 欺诈 / 诈骗 假的']);
  const worse = open(10);
  worse.choose(insult);
  await worse.submit();
  expect(sent.slice(1)).toEqual(['10 人身攻击 / 辱骂侮辱 假的']);
  // Only the last ten are remembered.
  for (let id = 11; id <= 20; id++) await open(id).submit();
  await open(10).submit();
  expect(sent.filter((text) => text.startsWith('10 欺诈'))).toHaveLength(2);

  const unproven = open(30);
  unproven.choose(portrait);
  await unproven.submit();
  expect(unproven.isSubmitted).toBe(false);
  await vi.waitFor(() => expect(overlay.toast?.text).toContain('请上传'));
});

it('a complaint whose answers get lost is filed once, and thanked for as soon as one arrives', async () => {
  const world = await AppWorld.start();
  onTestFinished(() => world.end());
  const timeout = new ConnectError('', Code.DeadlineExceeded);
  // The connection that was too slow is given up, and takes the next call with it.
  const broken = new ConnectError('Call ended by the server (RST_STREAM)', Code.Unavailable);
  const failures = [timeout, timeout, timeout, broken];
  const lose: Interceptor = (next) => async (call) => {
    const answer = await next(call);
    const failure = call.method.name === 'ReportUser' && failures.shift();
    if (failure) throw failure;
    return answer;
  };
  const { services } = await world.openApp(world.person('安'), { interceptors: [lose] });
  const report = new ReportController(services, { kind: 'user', id: world.person('骗子').id });
  report.choose(fraud);
  report.describe('假的');
  await report.submit();
  expect([report.isSubmitted, overlay.toast?.text]).toEqual([false, expect.stringContaining('超时')]);
  await report.submit();
  expect([report.isSubmitted, world.backend.reports.list().length]).toEqual([true, 1]);
});

it('what is written of somebody outlives an app or a login that is ended meanwhile, but not its page', async () => {
  const { services } = await startTestApp({
    preferences: { token: 'token-7' },
    replies: { profile: { userId: 7 } },
  });
  const open = () => openController(() => new ReportController(services, { kind: 'user', id: 10 }));
  const storedDraft = () => services.cache.readMap('7_report_text_user_10');
  open().controller.describe('假的');
  await vi.waitFor(async () => expect(await storedDraft()).toBeDefined());
  const afterwards = open();
  await vi.waitFor(() => expect(afterwards.controller.description).toBe('假的'));
  await services.currentUser.logout({ message: '登录已过期' });
  afterwards.end();
  await services.currentUser.setUserId(7);
  await services.currentUser.setToken('token-8');
  const later = open();
  await vi.waitFor(() => expect(later.controller.description).toBe('假的'));
  later.end();
  await vi.waitFor(async () => expect(await storedDraft()).toBeUndefined());
});
