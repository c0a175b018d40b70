/*
 * Tests the queue of outgoing messages through a ConnectionManager that talks to a simulated phone
 * and server. A test adds messages, moves the fake clock, and then compares what reached the
 * server on each connection with what the hooks reported in `outcomes`. Every test gets a new
 * phone, manager and list of outcomes. Times are exact because timers and dates both follow the
 * fake clock, so many expected values are sums of the queue's and the reconnect's delays.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { ImOptions } from '../ImOptions';
import type { MessageRecord } from '../store/records';
import { ACCEPTED, MessageFlag, MessageSetting } from '../wire/packets';
import type { ConnectionHooks } from './ConnectionHooks';
import { ConnectionManager } from './ConnectionManager';
import { TestPhone } from './testPhone';

/** Advances the fake clock. */
const seconds = (count: number) => vi.advanceTimersByTimeAsync(count * 1000);

let phone: TestPhone;
let options: ImOptions;
/** What was reported about each message. Failures include the time in seconds since the start of the test. */
let outcomes: string[];
let hooks: ConnectionHooks;
let manager: ConnectionManager;

beforeEach(async () => {
  vi.useFakeTimers();
  // Read after the fake clock is installed, so that the times in `outcomes` count fake seconds
  // from 0.
  const start = Date.now();
  phone = new TestPhone();
  options = new ImOptions('u1', 'token', 'im.test:5100');
  outcomes = [];
  const at = () => `at ${(Date.now() - start) / 1000}`;
  hooks = {
    onRecv: async () => {},
    onSendack: async ({ reasonCode }, { clientMsgNo }) => {
      const answer = reasonCode === ACCEPTED ? 'accepted' : `refused with code ${reasonCode}`;
      outcomes.push(`${clientMsgNo} ${answer}`);
    },
    onSendFailed: async ({ clientMsgNo }) => void outcomes.push(`${clientMsgNo} failed ${at()}`),
    onConnected: async () => {},
    syncConversations: async () => {},
    onLogout: async () => void outcomes.push('logged out'),
  };
  // The manager gets a function instead of the options themselves, so a test can switch accounts
  // by assigning a new value to `options`.
  manager = new ConnectionManager(phone.ports, () => options, hooks);
});

afterEach(() => {
  vi.useRealTimers();
});

/**
 * The message number follows from the sequence number: `outgoing(1)` is `m1`. Two calls with the
 * same number therefore describe the same message, unless `changes` says otherwise.
 */
function outgoing(clientSeq: number, changes: Partial<MessageRecord> = {}): MessageRecord {
  const content = `{"type":1,"content":"${clientSeq}"}`;
  const message = { clientSeq, clientMsgNo: `m${clientSeq}`, channelId: 'u2', channelType: 1, content };
  return {
    ...message,
    flags: MessageFlag.unread,
    setting: 0,
    expireTime: 0,
    topicId: '',
    ...changes,
  } as MessageRecord;
}

/** The messages that the server has received, as one list for each connection. */
const receivedMessages = () =>
  phone.connections.map(({ messages }) => messages.map(({ clientMsgNo }) => clientMsgNo));

describe('the queue of outgoing messages', () => {
  it('sends messages in order, without waiting for acks', async () => {
    manager.enqueueSend(outgoing(1));
    manager.enqueueSend(outgoing(2));
    // Advancing by 0 s still runs the promises and timers that are already due, which is enough to
    // connect and write.
    await seconds(0);
    manager.enqueueSend(outgoing(3));
    await seconds(0);
    expect(receivedMessages()).toEqual([['m1', 'm2', 'm3']]);
  });

  it('sends a message only once if the app adds the message twice', async () => {
    manager.enqueueSend(outgoing(1));
    // The queue compares `clientMsgNo` before it looks at sequence numbers, so the repeated
    // message is dropped quietly instead of causing the duplicate error.
    manager.enqueueSend(outgoing(1));
    await seconds(0);
    expect(receivedMessages()).toEqual([['m1']]);
  });

  it('sends a message together with its flags, settings and expiry time', async () => {
    manager.enqueueSend(outgoing(1, { setting: MessageSetting.topic, topicId: 't', expireTime: 60 }));
    await seconds(0);
    expect(phone.server.messages).toMatchObject([
      {
        flags: MessageFlag.unread,
        setting: MessageSetting.topic,
        topic: 't',
        expire: 60,
        clientSeq: 1,
        channelId: 'u2',
        payload: '{"type":1,"content":"1"}',
      },
    ]);
  });

  it('ignores the server’s second response to the same message', async () => {
    const REFUSED = 4;
    manager.enqueueSend(outgoing(1));
    manager.enqueueSend(outgoing(2));
    await seconds(0);
    // Acks are matched by sequence number, so they may arrive in any order. The first answer
    // removes the message, even if it is a refusal, and a later one finds nothing to report.
    phone.server.acknowledge(2);
    phone.server.acknowledge(1, REFUSED);
    phone.server.acknowledge(1);
    await seconds(0);
    expect(outcomes).toEqual(['m2 accepted', `m1 refused with code ${REFUSED}`]);
  });

  it('assigns the highest sequence numbers to messages that aren’t stored, to avoid duplicates', async () => {
    const flags = MessageFlag.noPersist;
    // Sequence number 0 would be invalid for a stored message. With `noPersist` the queue ignores
    // it and counts down from the maximum.
    manager.enqueueSend(outgoing(0, { clientMsgNo: 'a', flags }));
    manager.enqueueSend(outgoing(0, { clientMsgNo: 'b', flags }));
    await seconds(0);
    expect(phone.server.messages).toMatchObject([
      { clientSeq: 0xffffffff, flags },
      { clientSeq: 0xfffffffe, flags },
    ]);
  });

  it('throws an error if two pending messages have the same client sequence number', () => {
    manager.enqueueSend(outgoing(1));
    // The different `clientMsgNo` gets this message past the check for repeated messages, so that
    // the sequence number is what collides.
    const duplicate = outgoing(1, { clientMsgNo: 'other' });
    expect(() => manager.enqueueSend(duplicate)).toThrow('Duplicate pending client sequence');
  });

  it('reports messages with an invalid client sequence number as failed', () => {
    manager.enqueueSend(outgoing(0));
    // Valid numbers run from 1 to 2 ** 32 - 1, so this is the first one above the range. Both
    // failures are reported during the call itself, so the test doesn't have to wait.
    manager.enqueueSend(outgoing(2 ** 32));
    expect(outcomes).toEqual(['m0 failed at 0', 'm4294967296 failed at 0']);
  });

  it('reports an oversized message as failed, and sends the next message', async () => {
    // The error from encoding this message is caught for this message alone, so the flush
    // continues with the next one.
    manager.enqueueSend(outgoing(1, { content: 'A'.repeat(2_000_000) }));
    manager.enqueueSend(outgoing(2));
    await seconds(0);
    expect(outcomes).toEqual(['m1 failed at 0']);
    expect(receivedMessages()).toEqual([['m2']]);
  });

  it('still sends messages over an open connection while the app is in the background', async () => {
    await manager.connect();
    manager.setBackground(true);
    manager.enqueueSend(outgoing(1));
    await seconds(0);
    phone.server.acknowledge(1);
    await seconds(0);
    expect(receivedMessages()).toEqual([['m1']]);
    expect(outcomes).toEqual(['m1 accepted']);
  });

  it('doesn’t reconnect to send messages until the app returns to the foreground', async () => {
    await manager.connect();
    manager.setBackground(true);
    phone.server.end();
    manager.enqueueSend(outgoing(1));
    // Longer than the one-minute limit for a message. Background time doesn't count towards it, so
    // m1 is still pending when the app returns.
    await seconds(100);
    expect(receivedMessages()).toEqual([[]]);

    manager.setBackground(false);
    await seconds(0);
    expect(receivedMessages()).toEqual([[], ['m1']]);
  });

  it('doesn’t send a canceled message', async () => {
    manager.enqueueSend(outgoing(1));
    manager.enqueueSend(outgoing(2));
    manager.cancelSends(({ clientMsgNo }) => clientMsgNo === 'm1');
    await seconds(0);
    expect(receivedMessages()).toEqual([['m2']]);
  });

  it('doesn’t send a canceled message again after a reconnect', async () => {
    manager.enqueueSend(outgoing(1));
    await seconds(0);
    // m1 is already written, so it stays in the queue with no writes left. Once the connection is
    // lost, it counts as exhausted and isn't written again.
    manager.cancelSends(({ clientMsgNo }) => clientMsgNo === 'm1');
    phone.server.end();
    manager.enqueueSend(outgoing(2));
    await seconds(3);
    expect(receivedMessages()).toEqual([['m1'], ['m2']]);
  });

  it('reports all pending messages as failed when the user logs out', async () => {
    phone.isServerReachable = false;
    manager.enqueueSend(outgoing(1));
    manager.enqueueSend(outgoing(2));
    await seconds(1);
    await manager.disconnect({ isLogout: true });
    expect(outcomes).toEqual(['m1 failed at 1', 'm2 failed at 1', 'logged out']);
  });

  it('never sends a user’s pending messages after another user has logged in', async () => {
    phone.isServerReachable = false;
    manager.enqueueSend(outgoing(1, { clientMsgNo: 'of u1' }));
    options = new ImOptions('u2', 'token2', 'im.test:5100');
    // Both messages have sequence number 1. This call succeeds because the queue first removes the
    // messages of other accounts, without reporting them as failed.
    manager.enqueueSend(outgoing(1, { clientMsgNo: 'of u2' }));
    await seconds(1);
    options = new ImOptions('u3', 'token3', 'im.test:5100');
    phone.isServerReachable = true;
    await manager.connect();
    await seconds(60);
    expect(receivedMessages()).toEqual([[]]);
    expect(outcomes).toEqual([]);
  });
});

describe('a message without an ack', () => {
  const ACK_TIMEOUT_S = 10;
  // The base delay of the first reconnect, before jitter.
  const RECONNECT_S = 1.5;

  it('makes the client reconnect after 10 s', async () => {
    manager.enqueueSend(outgoing(1));
    // The queue looks for missing acks every 250 ms. At 9.9 s the last look was at 9.75 s; the one
    // at 10 s finds the timeout.
    await seconds(ACK_TIMEOUT_S - 0.1);
    expect(phone.connections).toHaveLength(1);
    await seconds(0.1 + RECONNECT_S);
    expect(phone.log).toContain('debug:IM transport lost: sendack_timeout, generation=0');
    expect(phone.connections).toHaveLength(2);
  });

  it('counts as failed after three attempts, each over a new connection', async () => {
    manager.enqueueSend(outgoing(1));
    await seconds(ACK_TIMEOUT_S + RECONNECT_S);
    expect(receivedMessages()).toEqual([['m1'], ['m1']]);
    await seconds(2 * ACK_TIMEOUT_S + RECONNECT_S + 0.5);
    expect(receivedMessages()).toEqual([['m1'], ['m1'], ['m1']]);
    // The writes happen at 0, 11.5 and 23 s, each 10 s timeout being followed by a 1.5 s delay.
    // The third timeout comes at 33 s, and the failure is reported then, without waiting for the
    // next connection.
    expect(outcomes).toEqual([expect.stringMatching(/^m1 failed at 33/)]);
    await seconds(5);
    expect(receivedMessages()).toEqual([['m1'], ['m1'], ['m1'], []]);
  });

  it('is sent again if the connection closes before the ack arrives', async () => {
    manager.enqueueSend(outgoing(1));
    await seconds(ACK_TIMEOUT_S);
    // This ack comes through the first connection, which the timeout has just ended, so it no
    // longer counts and m1 is written again.
    phone.connections[0]!.acknowledge(1);
    await seconds(RECONNECT_S);
    expect(outcomes).toEqual([]);
    expect(receivedMessages()).toEqual([['m1'], ['m1']]);
  });

  it('doesn’t use up an attempt if the connection breaks before the message is sent', async () => {
    // Ten more than may wait for an ack at once, so m51 to m60 stay unwritten while the first 50
    // use up their three attempts.
    for (let n = 1; n <= 60; n++) manager.enqueueSend(outgoing(n));
    for (let losses = 0; losses < 3; losses++) {
      // Shorter than the ack timeout, so each connection ends because of `end`, not because of a
      // missing ack.
      await seconds(5);
      phone.server.end();
    }
    await seconds(10);
    // The losses at 5, 10 and 15 s each cost the first 50 messages one attempt. They then fail,
    // which makes room for the other ten on the fourth connection.
    expect(receivedMessages().map((messages) => messages.length)).toEqual([50, 50, 50, 10]);
    expect(outcomes).toHaveLength(50);
  });

  it('counts towards the limit of 50 messages that may wait for an ack at the same time', async () => {
    for (let n = 1; n <= 60; n++) manager.enqueueSend(outgoing(n));
    await seconds(0);
    expect(receivedMessages()[0]!.at(-1)).toBe('m50');
    phone.server.acknowledge(1);
    await seconds(0);
    expect(receivedMessages()[0]!.at(-1)).toBe('m51');
  });

  it('times out after one minute, not counting time in the background', async () => {
    phone.isServerReachable = false;
    manager.enqueueSend(outgoing(1));
    await seconds(40);
    manager.setBackground(true);
    await seconds(300);
    manager.setBackground(false);
    // The active time is now 40 + 19.5 = 59.5 s. The limit is reached half a second later, at 40 +
    // 300 + 20 = 360 s on the clock.
    await seconds(19.5);
    expect(outcomes).toEqual([]);
    await seconds(1);
    expect(outcomes).toEqual(['m1 failed at 360']);
  });

  it('doesn’t time out when the phone wakes up after an hour of sleep', async () => {
    phone.isServerReachable = false;
    manager.enqueueSend(outgoing(1));
    await seconds(1);
    // Moves the date without running timers, as sleep does. The next tick sees a jump of an hour,
    // which must not count towards the message's one-minute limit.
    vi.setSystemTime(Date.now() + 3_600_000);
    await seconds(1);
    phone.isServerReachable = true;
    await seconds(10);
    expect(receivedMessages()).toEqual([['m1']]);
    expect(outcomes).toEqual([]);
  });

  it('doesn’t cause a reconnect while the app is in the background', async () => {
    manager.enqueueSend(outgoing(1));
    await seconds(8);
    manager.setBackground(true);
    await seconds(20);
    manager.setBackground(false);
    // The message has now waited 8 + 1.5 = 9.5 s in the foreground, just under the 10 s timeout,
    // although 29.5 s have passed in all.
    await seconds(1.5);
    expect(phone.connections).toHaveLength(1);
    expect(manager.isSessionReady()).toBe(true);
    phone.server.acknowledge(1);
    await seconds(0);
    expect(outcomes).toEqual(['m1 accepted']);
  });
});
