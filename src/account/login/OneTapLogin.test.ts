/*
 * Feeds single SDK events into the one-tap login and checks the page and the recorded calls that
 * result. Each row of the table is one event, from a complete proof to an unknown button.
 */
import { create } from '@bufbuild/protobuf';
import { expect, it, vi } from 'vitest';
import { LoginReplySchema, UserStatus } from '@/api/schema/gen/user/v1/user_pb';
import type { CarrierEvent, CarrierProof } from '@/device/sdk/carrier';
import { startTestLogin } from '@/test/testAccount';
import { OneTapLogin } from './OneTapLogin';

const loginReply = create(LoginReplySchema, { userId: 9, status: UserStatus.NormalUser, token: 'token-9' });
/**
 * All three parts are filled in, since a proof with an empty part is dropped.
 */
const carrierProof: CarrierProof = { token: 't', opToken: 'o', operator: 'CMCC' };

/** The SDK reports this tag when the user taps the button for using another phone number. */
const OTHER_NUMBER_TAG = 103;
/**
 * Any tag other than the one above would do.
 */
const UNKNOWN_TAG = 104;

/**
 * What the SDK reports, and the state of the app that must follow.
 */
interface OneTapCase {
  event: CarrierEvent;
  page: string;
  /**
   * If left out, the event must cause no recorded call at all.
   */
  calls?: string[];
}

// The texts complete the test name below, after "one-tap login".
it.each<[result: string, OneTapCase]>([
  [
    'logs in with the carrier’s proof',
    { event: { ret: carrierProof }, page: '/', calls: ['LoginBySec', 'login_by_sec 9', 'GetProfile'] },
  ],
  [
    'ignores an incomplete proof from the carrier',
    { event: { ret: { ...carrierProof, opToken: '' } }, page: '/login_login_main' },
  ],
  [
    'stays on the login page if the user closes the carrier’s page',
    { event: { ret: 'onUserCanceled' }, page: '/login_login_main' },
  ],
  [
    'opens the SMS login if the user prefers another phone number',
    { event: { ret: 'onOtherLogin' }, page: '/login_login_mobile' },
  ],
  [
    'opens the SMS login if there is no SIM card',
    { event: { err: { message: 'no SIM' } }, page: '/login_login_mobile' },
  ],
  [
    'closes the carrier’s page when the user taps the button for another number',
    {
      event: { customViewClick: '', tag: OTHER_NUMBER_TAG },
      page: '/login_login_mobile',
      calls: ['carrier page closed'],
    },
  ],
  [
    'ignores unknown buttons on the carrier’s page',
    { event: { customViewClick: '', tag: UNKNOWN_TAG }, page: '/login_login_main' },
  ],
])('one-tap login %s', async (_, { event, page, calls = [] }) => {
  const app = await startTestLogin({ login: { loginBySec: () => loginReply } });
  // The listener must exist before the event is emitted. `ready` also registers the app with the
  // SDK, which the fake doesn't record, or the rows without calls would fail.
  const stopListening = new OneTapLogin(app.services).ready();
  app.sdk.carrier.emit(event);
  // A login finishes only after several asynchronous steps, so page and calls are checked until
  // both match.
  await vi.waitFor(() => {
    expect(app.page[0]).toBe(page);
    expect(app.calls).toEqual(calls);
  });
  stopListening();
});
