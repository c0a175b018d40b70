import { Code, ConnectError } from '@connectrpc/connect';
import { expect, it, vi } from 'vitest';
import { startTestApp } from '@/test/startTestApp';
import { createDeferred } from '../createDeferred';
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

it('a retry doesn’t send a submission again while the first request is still running', async () => {
  const { submissions } = await openSubmissions();
  const send = vi.fn(async () => 'created');
  const kind = { name: 'test', send, findExisting: findNothing };
  const sending = submissions.submit(kind, 'input');
  await submissions.resume([kind]);
  await sending;
  expect(send).toHaveBeenCalledOnce();
});

it('success is reported only once if the user and the app retry a submission at the same time', async () => {
  const { submissions } = await openSubmissions();
  const onSuccess = vi.fn();
  const kind = { name: 'test', findExisting: findNothing, onSuccess };
  await submissions.submit({ ...kind, send: sendWithoutReply }, 'input');

  const reply = createDeferred<string>();
  const send = () => reply.promise;
  let sendingAgain: Promise<unknown> | undefined;
  const findExisting = async () => {
    sendingAgain = submissions.submit({ ...kind, send }, 'input');
    return 'created';
  };
  await submissions.resume([{ ...kind, send, findExisting }]);
  expect(onSuccess).not.toHaveBeenCalled();
  expect(submissions.hasPending).toBe(true);

  reply.resolve('created');
  await sendingAgain;
  expect(onSuccess).toHaveBeenCalledOnce();
  expect(submissions.hasPending).toBe(false);
});

it('the user is told only once that an earlier submission has arrived, even if two newer ones succeed', async () => {
  const { submissions } = await openSubmissions();
  const onFoundLater = vi.fn();
  const kind = { name: 'test', findExisting: findNothing, onFoundLater };
  await submissions.submit({ ...kind, send: sendWithoutReply }, 'misspelled');

  const newer = { ...kind, send: async () => 'created', findExisting: async () => 'created earlier' };
  await Promise.all([submissions.submit(newer, 'corrected'), submissions.submit(newer, 'another')]);
  await vi.waitFor(() => expect(submissions.hasPending).toBe(false));
  expect(onFoundLater).toHaveBeenCalledOnce();
});

it('an unfinished submission is kept for the next login when the user logs out', async () => {
  const { submissions, logOut } = await openSubmissions();
  const onSuccess = vi.fn();
  const onFoundLater = vi.fn();
  const callbacks = { onSuccess, onFoundLater };
  const kind = { name: 'test', send: sendWithoutReply, findExisting: findNothing, ...callbacks };
  await submissions.submit(kind, 'input');
  const findExisting = async () => {
    logOut();
    return 'created';
  };
  await submissions.resume([{ ...kind, findExisting }]);
  expect(onSuccess).not.toHaveBeenCalled();
  expect(onFoundLater).not.toHaveBeenCalled();
  expect(submissions.hasPending).toBe(true);
});

it('an item that the server creates after a logout isn’t shown to the next user', async () => {
  const { submissions, logOut } = await openSubmissions();
  const onSuccess = vi.fn();
  const send = async () => {
    logOut();
    return 'created';
  };
  await submissions.submit({ name: 'test', send, findExisting: findNothing, onSuccess }, 'input');
  expect(onSuccess).not.toHaveBeenCalled();
});

it('a post or comment stays pending until the next login if the session has expired', async () => {
  const { submissions } = await openSubmissions();
  const rollback = vi.fn();
  const send = () => Promise.reject(new ConnectError('', Code.Unauthenticated));
  await submissions.submit({ name: 'test', send, findExisting: findNothing, rollback }, 'input');
  expect(rollback).not.toHaveBeenCalled();
  expect(submissions.isPending('test', 'input')).toBe(true);
});

it('the user gets the input of a submission back if it fails unexpectedly', async () => {
  const { submissions } = await openSubmissions();
  const rollback = vi.fn();
  const send = () => Promise.reject(new Error('The photo can’t be read'));
  const kind = { name: 'test', send, findExisting: findNothing, rollback };
  await expect(submissions.submit(kind, 'input')).rejects.toThrow('photo');
  expect(rollback).toHaveBeenCalledOnce();
  expect(submissions.hasPending).toBe(false);
});

it('the user is told if a submission from an earlier session fails unexpectedly', async () => {
  const { submissions } = await openSubmissions();
  const kind = { name: 'test', findExisting: findNothing, onAbandoned: vi.fn() };
  const failWith = (error: Error) => ({ ...kind, send: () => Promise.reject(error) });
  await submissions.submit(failWith(new ConnectError('', Code.Unauthenticated)), 'input');
  await submissions.resume([failWith(new Error('The photo can’t be read'))]);
  expect(kind.onAbandoned).toHaveBeenCalledOnce();
  expect(submissions.hasPending).toBe(false);
});

it('a logout stops the app from retrying a submission that got no reply', async () => {
  const { submissions, logOut } = await openSubmissions();
  const send = vi.fn(sendWithoutReply);
  const findExisting = async () => {
    logOut();
    return undefined;
  };
  await submissions.submit({ name: 'test', send, findExisting }, 'input');
  expect(send).toHaveBeenCalledOnce();
  expect(submissions.hasPending).toBe(true);
});

it('an error after the server has created an item doesn’t make the submission fail', async () => {
  const { submissions } = await openSubmissions();
  const rollback = vi.fn();
  const onSuccess = () => Promise.reject(new ConnectError('no network', Code.Unavailable));
  const kind = { name: 'test', send: async () => 'created', findExisting: findNothing, onSuccess, rollback };
  expect(await submissions.submit(kind, 'input')).toBe('created');
  expect(rollback).not.toHaveBeenCalled();
  expect(submissions.hasPending).toBe(false);
});
