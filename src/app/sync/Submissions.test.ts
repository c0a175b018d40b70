import { Code, ConnectError } from '@connectrpc/connect';
import { expect, it, vi } from 'vitest';
import { startTestApp } from '@/start/startTestApp';
import { submissionsOf } from './Submissions';

async function openSubmissions() {
  const { services } = await startTestApp({
    preferences: { token: 'token-7' },
    replies: { profile: { userId: 7, imUid: 'quon-7' } },
  });
  const logOut = () => void services.currentUser.session.end(services.reportError);
  return { submissions: submissionsOf(services), logOut };
}

/** The server may have received the input, but no reply arrives. */
const sendWithoutReply = () => Promise.reject(new ConnectError('too late', Code.DeadlineExceeded));
const findNothing = async (): Promise<string | undefined> => undefined;

it('resume doesn’t send a submission again that is already being sent', async () => {
  const { submissions } = await openSubmissions();
  const send = vi.fn(async () => 'created');
  const kind = { name: 'test', send, findExisting: findNothing };
  const sending = submissions.submit(kind, 'input');
  await submissions.resume([kind]);
  await sending;
  expect(send).toHaveBeenCalledOnce();
});

it('resume leaves a submission alone if the user sends it again meanwhile', async () => {
  const { submissions } = await openSubmissions();
  const onSuccess = vi.fn();
  const kind = { name: 'test', findExisting: findNothing, onSuccess };
  await submissions.submit({ ...kind, send: sendWithoutReply }, 'input');

  let reply = (_: string) => {};
  const replied = new Promise<string>((resolve) => (reply = resolve));
  const send = () => replied;
  let sending: Promise<unknown> | undefined;
  const findExisting = async () => {
    sending = submissions.submit({ ...kind, send }, 'input');
    return 'created';
  };
  await submissions.resume([{ ...kind, send, findExisting }]);
  expect([onSuccess.mock.calls.length, submissions.hasPending]).toEqual([0, true]);
  reply('created');
  await sending;
  expect([onSuccess.mock.calls.length, submissions.hasPending]).toEqual([1, false]);
});

it('keeps a submission pending if the user logs out while it is being checked', async () => {
  const { submissions, logOut } = await openSubmissions();
  const onSuccess = vi.fn();
  const kind = { name: 'test', send: sendWithoutReply, findExisting: findNothing, onSuccess };
  await submissions.submit(kind, 'input');
  const findExisting = async () => {
    logOut();
    return 'created';
  };
  await submissions.resume([{ ...kind, findExisting }]);
  expect([onSuccess.mock.calls.length, submissions.hasPending]).toEqual([0, true]);
});

it('doesn’t send a submission again after the user has logged out', async () => {
  const { submissions, logOut } = await openSubmissions();
  const send = vi.fn(sendWithoutReply);
  const findExisting = async () => {
    logOut();
    return undefined;
  };
  await submissions.submit({ name: 'test', send, findExisting }, 'input');
  expect([send.mock.calls.length, submissions.hasPending]).toEqual([1, true]);
});
