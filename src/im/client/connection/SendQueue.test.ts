import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { ImOptions } from '../ImOptions';
import type { MessageRecord } from '../store/records';
import { MessageFlag } from '../wire/packets';
import type { ConnectionHooks } from './ConnectionHooks';
import { ConnectionManager } from './ConnectionManager';
import { TestPhone } from './testPhone';

const seconds = (count: number) => vi.advanceTimersByTimeAsync(count * 1000);

let phone: TestPhone;
let options: ImOptions;
/** The result of each message. Failures include the time in seconds since the start of the test. */
let outcomes: string[];
let hooks: ConnectionHooks;
let manager: ConnectionManager;
let start: number;

beforeEach(async () => {
  vi.useFakeTimers();
  start = Date.now();
  phone = new TestPhone();
  options = new ImOptions('u1', 'token', 'im.test:5100');
  outcomes = [];
  const at = () => `at ${(Date.now() - start) / 1000}`;
  hooks = {
    onRecv: async () => {},
    onSendack: async ({ reasonCode }, { clientMsgNo }) =>
      void outcomes.push(`${clientMsgNo} answered ${reasonCode}`),
    onSendFailed: async ({ clientMsgNo }) => void outcomes.push(`${clientMsgNo} failed ${at()}`),
    onConnected: async () => {},
    syncConversations: async () => {},
    onLogout: async () => void outcomes.push('logged out'),
  };
  manager = new ConnectionManager(phone.ports, () => options, hooks);
});

afterEach(() => {
  vi.useRealTimers();
});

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

describe('SendQueue', () => {
  it('connects and writes messages in order, without waiting for acks', async () => {
    manager.enqueueSend(outgoing(1, { setting: 8, topicId: 't', expireTime: 60 }));
    manager.enqueueSend(outgoing(2));
    await seconds(0);
    manager.enqueueSend(outgoing(3));
    manager.enqueueSend(outgoing(3));
    await seconds(0);
    expect(receivedMessages()).toEqual([['m1', 'm2', 'm3']]);
    expect(phone.server.messages[0]).toMatchObject({
      flags: 2,
      setting: 8,
      topic: 't',
      expire: 60,
      clientSeq: 1,
      channelId: 'u2',
      payload: '{"type":1,"content":"1"}',
    });
    phone.server.acknowledge(2);
    phone.server.acknowledge(1, 4);
    phone.server.acknowledge(1);
    await seconds(0);
    expect(outcomes).toEqual(['m2 answered 1', 'm1 answered 4']);
  });

  it('numbers messages that are not stored from 0xffffffff down', async () => {
    for (const clientMsgNo of ['a', 'b'])
      manager.enqueueSend(outgoing(0, { clientMsgNo, flags: MessageFlag.noPersist }));
    await seconds(0);
    expect(phone.server.messages.map(({ clientSeq, flags }) => [clientSeq, flags])).toEqual([
      [0xffffffff, 1],
      [0xfffffffe, 1],
    ]);
  });

  it('rejects a client sequence number that is in use or outside 1 to 0xffffffff', async () => {
    manager.enqueueSend(outgoing(1));
    expect(() => manager.enqueueSend(outgoing(1, { clientMsgNo: 'other' }))).toThrow(
      'Duplicate pending client sequence',
    );
    manager.enqueueSend(outgoing(0));
    manager.enqueueSend(outgoing(2 ** 32));
    expect(outcomes).toEqual(['m0 failed at 0', 'm4294967296 failed at 0']);
  });

  it('reports a message that is too large as failed, and sends the next one over the same connection', async () => {
    manager.enqueueSend(outgoing(1, { content: 'A'.repeat(2_000_000) }));
    manager.enqueueSend(outgoing(2));
    await seconds(0);
    expect(outcomes).toEqual(['m1 failed at 0']);
    expect(receivedMessages()).toEqual([['m2']]);
  });
});

describe('a message without an ack', () => {
  it('is written again after each reconnect, and fails after the third write', async () => {
    manager.enqueueSend(outgoing(1));
    await seconds(9.9);
    expect(phone.connections).toHaveLength(1);
    await seconds(0.1);
    expect(phone.log).toContain('debug:IM transport lost: sendack_timeout, generation=0');
    phone.connections[0]!.acknowledge(1); // The client has already closed this connection.
    await seconds(1.5);
    expect(receivedMessages()).toEqual([['m1'], ['m1']]);
    await seconds(10 + 1.5 + 10 + 0.5);
    expect(receivedMessages()).toEqual([['m1'], ['m1'], ['m1']]);
    expect(outcomes).toEqual([expect.stringMatching(/^m1 failed at 33/)]);
    await seconds(5);
    expect(receivedMessages()).toEqual([['m1'], ['m1'], ['m1'], []]);
  });

  it('loses one of its three writes in a broken connection only if it was among the 50 in flight', async () => {
    for (let n = 1; n <= 60; n++) manager.enqueueSend(outgoing(n));
    for (let losses = 0; losses < 3; losses++) {
      await seconds(5);
      phone.server.end();
    }
    await seconds(10);
    expect(receivedMessages().map((messages) => messages.length)).toEqual([50, 50, 50, 10]);
    expect(outcomes).toHaveLength(50);

    for (let n = 61; n <= 110; n++) manager.enqueueSend(outgoing(n));
    await seconds(0);
    expect(receivedMessages().at(-1)?.at(-1)).toBe('m100');
    phone.server.acknowledge(51);
    await seconds(0);
    expect(receivedMessages().at(-1)?.at(-1)).toBe('m101');
  });

  it('fails after a minute in the foreground, not counting time in the background', async () => {
    phone.isServerReachable = false;
    manager.enqueueSend(outgoing(1));
    await seconds(40);
    manager.setBackground(true);
    await seconds(300);
    manager.setBackground(false);
    await seconds(19.5);
    expect(outcomes).toEqual([]);
    await seconds(1);
    expect(outcomes).toEqual(['m1 failed at 360']);
  });

  it('does not fail if the phone sleeps for an hour or its clock is set forward', async () => {
    phone.isServerReachable = false;
    manager.enqueueSend(outgoing(1));
    await seconds(1);
    vi.setSystemTime(Date.now() + 3_600_000);
    await seconds(1);
    phone.isServerReachable = true;
    await seconds(10);
    expect(receivedMessages()).toEqual([['m1']]);
    expect(outcomes).toEqual([]);
  });

  it('does not count time in the background as waiting for the ack, which would close the connection', async () => {
    manager.enqueueSend(outgoing(1));
    await seconds(8);
    manager.setBackground(true);
    await seconds(20);
    manager.setBackground(false);
    await seconds(1.5);
    expect(phone.connections).toHaveLength(1);
    expect(manager.isSessionReady()).toBe(true);
    phone.server.acknowledge(1);
    await seconds(0);
    expect(outcomes).toEqual(['m1 answered 1']);
  });

  it('is written in the background if the client is connected, and otherwise after the app returns', async () => {
    await manager.connect();
    manager.setBackground(true);
    manager.enqueueSend(outgoing(1));
    await seconds(0);
    phone.server.acknowledge(1);
    await seconds(0);
    expect([receivedMessages(), outcomes]).toEqual([[['m1']], ['m1 answered 1']]);
    phone.server.end();
    manager.enqueueSend(outgoing(2));
    await seconds(100);
    expect(receivedMessages()).toEqual([['m1']]);
    manager.setBackground(false);
    await seconds(0);
    expect(receivedMessages()).toEqual([['m1'], ['m2']]);
  });
});

describe('cancelled messages and logouts', () => {
  it('neither writes a cancelled message nor repeats one that was already written', async () => {
    manager.enqueueSend(outgoing(1));
    await seconds(0);
    manager.cancelSends(({ clientMsgNo }) => clientMsgNo === 'm1');
    phone.server.end();
    manager.enqueueSend(outgoing(2));
    manager.enqueueSend(outgoing(3));
    manager.cancelSends(({ clientMsgNo }) => clientMsgNo === 'm2');
    await seconds(3);
    expect(receivedMessages()).toEqual([['m1'], ['m3']]);
  });

  it('reports all pending messages as failed before the logout', async () => {
    phone.isServerReachable = false;
    manager.enqueueSend(outgoing(1));
    manager.enqueueSend(outgoing(2));
    await seconds(1);
    await manager.disconnect(true);
    expect(outcomes).toEqual(['m1 failed at 1', 'm2 failed at 1', 'logged out']);
  });

  it("never sends one account's pending messages from another account", async () => {
    phone.isServerReachable = false;
    manager.enqueueSend(outgoing(1, { clientMsgNo: 'of u1' }));
    options = new ImOptions('u2', 'token2', 'im.test:5100');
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
