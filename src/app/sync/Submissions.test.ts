import { Code, ConnectError } from '@connectrpc/connect';
import { beforeEach, expect, it, vi } from 'vitest';
import { startTestApp } from '@/test/startTestApp';
import { createDeferred } from '../createDeferred';
import type { SubmissionKind } from './SubmissionKind';
import { type Submissions, submissionsOf } from './Submissions';

/*
 * The life of a submission: it is pending until the server has created the item (`onSuccess`) or refused the
 * input (`rollback`).
 *
 * If no reply arrives, the item may exist nevertheless. So the app searches for it (`findExisting`), and sends
 * the input once more if there is none. If that fails as well, the user gets the input back (`rollback`). From
 * then on, the app only checks whether the item exists after all (`onFoundLater`).
 *
 * After a restart or a new login, `resume` continues with the pending submissions. If the app has to give one
 * up, it tells the user (`onAbandoned`).
 */

/** Returns a kind of submission for which the server creates the item at once, except for the overrides. */
const testKind = (overrides: Partial<SubmissionKind<string, string>>): SubmissionKind<string, string> => ({
  name: 'test',
  send: async () => 'created',
  findExisting: async () => undefined,
  ...overrides,
});

/** For `send`: the server may have received the input, but no reply arrives. */
const loseReply = () => Promise.reject(new ConnectError('too late', Code.DeadlineExceeded));

let submissions: Submissions;
let logOut: () => void;
beforeEach(async () => {
  const { services } = await startTestApp({
    preferences: { token: 'token-7' },
    replies: { profile: { userId: 7, imUid: 'quon-7' } },
  });
  submissions = submissionsOf(services);
  logOut = () => void services.currentUser.session.end(services.reportError);
});

it('a submission isn’t sent again if the app resumes it while the first request is still running', async () => {
  const reply = createDeferred<string>();
  const send = vi.fn(() => reply.promise);
  const kind = testKind({ send });
  const submit = vi.spyOn(submissions, 'submit');
  const submitting = submissions.submit(kind, 'input');
  const resuming = submissions.resume([kind]);
  await vi.waitFor(() => expect(submit).toHaveBeenCalledTimes(2));
  reply.resolve('created');
  await Promise.all([submitting, resuming]);
  expect(send).toHaveBeenCalledOnce();
});

it('success is reported only once if the user repeats a submission while the app searches for its item', async () => {
  const onSuccess = vi.fn();
  await submissions.submit(testKind({ send: loseReply, onSuccess }), 'input');

  const searchResult = createDeferred<string>();
  const findExisting = vi.fn(() => searchResult.promise);
  const resuming = submissions.resume([testKind({ findExisting, onSuccess })]);
  await vi.waitFor(() => expect(findExisting).toHaveBeenCalled());

  const reply = createDeferred<string>();
  const submittingAgain = submissions.submit(testKind({ send: () => reply.promise, onSuccess }), 'input');

  searchResult.resolve('created');
  await resuming;
  expect(onSuccess).not.toHaveBeenCalled();
  expect(submissions.hasPending).toBe(true);

  reply.resolve('created');
  await submittingAgain;
  expect(onSuccess).toHaveBeenCalledOnce();
  expect(submissions.hasPending).toBe(false);
});

it('the user is told only once that an earlier submission has arrived, even if two newer ones succeed', async () => {
  const onFoundLater = vi.fn();
  await submissions.submit(testKind({ send: loseReply, onFoundLater }), 'misspelled');

  const newer = testKind({ findExisting: async () => 'created earlier', onFoundLater });
  await Promise.all([submissions.submit(newer, 'corrected'), submissions.submit(newer, 'another')]);
  await vi.waitFor(() => expect(submissions.hasPending).toBe(false));
  expect(onFoundLater).toHaveBeenCalledOnce();
});

it('a submission stays pending if the user logs out while the app searches for its item', async () => {
  const callbacks = { onSuccess: vi.fn(), onFoundLater: vi.fn() };
  await submissions.submit(testKind({ send: loseReply, ...callbacks }), 'input');
  const findExisting = async () => {
    logOut();
    return 'created';
  };
  await submissions.resume([testKind({ findExisting, ...callbacks })]);
  expect(callbacks.onSuccess).not.toHaveBeenCalled();
  expect(callbacks.onFoundLater).not.toHaveBeenCalled();
  expect(submissions.hasPending).toBe(true);
});

it('a submission that succeeds after a logout isn’t reported to the next user', async () => {
  const onSuccess = vi.fn();
  const send = async () => {
    logOut();
    return 'created';
  };
  await submissions.submit(testKind({ send, onSuccess }), 'input');
  expect(onSuccess).not.toHaveBeenCalled();
});

it('a submission stays pending until the next login if the session has expired', async () => {
  const rollback = vi.fn();
  const send = () => Promise.reject(new ConnectError('', Code.Unauthenticated));
  await submissions.submit(testKind({ send, rollback }), 'input');
  expect(rollback).not.toHaveBeenCalled();
  expect(submissions.isPending('test', 'input')).toBe(true);
});

it('the user gets the input of a submission back if it fails unexpectedly', async () => {
  const rollback = vi.fn();
  const send = () => Promise.reject(new Error('The photo can’t be read'));
  await expect(submissions.submit(testKind({ send, rollback }), 'input')).rejects.toThrow('photo');
  expect(rollback).toHaveBeenCalledOnce();
  expect(submissions.hasPending).toBe(false);
});

it('the user is told if a submission from an earlier session fails unexpectedly', async () => {
  const onAbandoned = vi.fn();
  const failWith = (error: Error) => testKind({ send: () => Promise.reject(error), onAbandoned });
  await submissions.submit(failWith(new ConnectError('', Code.Unauthenticated)), 'input');
  expect(onAbandoned).not.toHaveBeenCalled();
  await submissions.resume([failWith(new Error('The photo can’t be read'))]);
  expect(onAbandoned).toHaveBeenCalledOnce();
  expect(submissions.hasPending).toBe(false);
});

it('a logout stops the app from retrying a submission that got no reply', async () => {
  const send = vi.fn(loseReply);
  const findExisting = async () => {
    logOut();
    return undefined;
  };
  await submissions.submit(testKind({ send, findExisting }), 'input');
  expect(send).toHaveBeenCalledOnce();
  expect(submissions.hasPending).toBe(true);
});

it('a submission still counts as successful if the app fails to show the new item', async () => {
  const rollback = vi.fn();
  const onSuccess = () => Promise.reject(new ConnectError('no network', Code.Unavailable));
  expect(await submissions.submit(testKind({ onSuccess, rollback }), 'input')).toBe('created');
  expect(rollback).not.toHaveBeenCalled();
  expect(submissions.hasPending).toBe(false);
});
