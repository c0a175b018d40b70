import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { ImOptions } from '../ImOptions';
import { PacketType, type RecvackPacket } from '../wire/packets';
import { bytes } from '../wire/testBytes';
import type { ConnectionHooks } from './ConnectionHooks';
import { ConnectionManager } from './ConnectionManager';
import { ConnectionStatus } from './ConnectionStatus';
import { message, TestPhone } from './testPhone';

const { lost, connected, kicked, connecting, offline, synced } = ConnectionStatus;
const seconds = (count: number) => vi.advanceTimersByTimeAsync(count * 1000);

let phone: TestPhone;
let options: ImOptions;
let statuses: (number | [number, number])[];
let stored: string[][];
let hooks: ConnectionHooks;
let manager: ConnectionManager;

beforeEach(() => {
  vi.useFakeTimers({ now: 1_700_000_000_000 });
  phone = new TestPhone();
  options = new ImOptions('u1', 'token', 'im.test:5100');
  statuses = [];
  stored = [];
  hooks = {
    onRecv: async (packets) => void stored.push(packets.map(({ clientMsgNo }) => clientMsgNo)),
    onSendack: async () => {},
    onSendFailed: async () => {},
    onConnected: async () => {},
    syncConversations: async (done) => done(),
    onLogout: async () => {
      options.uid = options.token = '';
    },
  };
  manager = new ConnectionManager(phone.ports, () => options, hooks);
  manager.statusChanged.add('test', (status, code) =>
    statuses.push(code === undefined ? status : [status, code]),
  );
});

afterEach(() => {
  vi.useRealTimers();
});

async function connect(): Promise<void> {
  await manager.connect();
  await seconds(0);
  statuses.length = 0;
}

/** Runs the clock until the client has opened `count` more sockets, and returns when, in seconds from now. */
async function nextConnectionTimes(count: number): Promise<number[]> {
  const start = Date.now();
  const times: number[] = [];
  let previousLength = phone.connections.length;
  while (times.length < count && Date.now() - start < 300_000) {
    await vi.advanceTimersByTimeAsync(100);
    if (phone.connections.length > previousLength) times.push((Date.now() - start) / 1000);
    previousLength = phone.connections.length;
  }
  return times;
}

const ackOfUnknownMessage = {
  type: PacketType.sendack,
  messageId: '1',
  clientSeq: 1,
  messageSeq: 1,
  reasonCode: 1,
} as const;
const sentAcks = () =>
  phone.server.received.filter((packet): packet is RecvackPacket => packet.type === PacketType.recvack);

describe('ConnectionManager', () => {
  it('sends the credentials once, and reports each status even if a listener throws', async () => {
    let info: unknown;
    manager.statusChanged.add('broken', () => {
      throw new Error('A listener of the app');
    });
    manager.statusChanged.add('info', (status, _code, connection) => {
      if (status === connected) info = connection;
    });
    await manager.connect();
    await manager.connect();
    await seconds(0);
    expect(statuses).toEqual([connecting, [connected, 1], synced]);
    expect(info).toEqual({ nodeId: '3' });
    expect(manager.isSessionReady()).toBe(true);
    expect(phone.connections).toHaveLength(1);
    expect(phone.server.address).toBe('im.test 5100');
    expect(phone.server.received).toEqual([
      expect.objectContaining({
        version: 4,
        deviceFlag: 0,
        deviceID: expect.stringMatching(/^[0-9a-f]{12}4[0-9a-f]{3}[89ab][0-9a-f]{15}F$/),
        uid: 'u1',
        token: 'token',
        clientTimestamp: 1_700_000_000_000,
      }),
    ]);
    expect(phone.log.filter((line) => line.startsWith('error:'))).toEqual(
      Array(3).fill('error:Connection status listener failed: Error (broken)'),
    );
  });

  it('reuses the device id and the negotiated protocol version of an account, but not for other accounts', async () => {
    phone.serverVersion = 3;
    await connect();
    await manager.disconnect(false);
    await connect();
    const [first, second] = phone.connections.map(({ received }) => received[0]);
    expect(second).toMatchObject({ version: 3, deviceID: (first as { deviceID: string }).deviceID });
    options = new ImOptions('u9', 'token9', 'im.test:5100');
    await connect();
    expect(phone.connections[1]!.closed).toBe(true);
    expect(phone.server.received[0]).toMatchObject({ version: 4, uid: 'u9' });
    expect(phone.server.received[0]).not.toMatchObject({
      deviceID: (first as { deviceID: string }).deviceID,
    });
  });

  it.each([
    ['no account', () => new ImOptions('', 'token', 'im.test:5100')],
    ['no token', () => new ImOptions('u1', '', 'im.test:5100')],
    ['no address', () => new ImOptions('u1', 'token', '')],
  ])('does not connect if there is %s', async (_name, make) => {
    options = make();
    await manager.connect();
    await seconds(60);
    expect(phone.connections).toHaveLength(0);
    expect(statuses).toEqual([]);
  });

  it('retries a failed conversation sync with increasing delays', async () => {
    const syncTimes: number[] = [];
    hooks.syncConversations = async (done) => {
      syncTimes.push((Date.now() - 1_700_000_000_000) / 1000);
      if (syncTimes.length < 6) throw new Error('No answer');
      done();
    };
    await connect();
    for (let minute = 0; minute < 4; minute++) {
      await seconds(60);
      phone.server.sendBytes(bytes('80'));
    }
    expect(syncTimes).toEqual([0, 15, 45, 105, 165, 225]);
    expect(statuses).toEqual([synced]);
  });

  it('closes a socket that opens after the client has disconnected', async () => {
    const open = phone.ports.openSocket;
    phone.ports.openSocket = async (...address) => {
      await new Promise((resolve) => setTimeout(resolve, 1000));
      return open(...address);
    };
    void manager.connect();
    await seconds(0.5);
    await manager.disconnect(false);
    await seconds(60);
    expect(phone.connections.map(({ closed, received }) => [closed, received])).toEqual([[true, []]]);
    expect(statuses).toEqual([connecting, lost]);
  });

  it('aborts a socket that does not open in time before it opens the next one', async () => {
    const attempts: AbortSignal[] = [];
    phone.ports.openSocket = (_host, _port, signal) => {
      attempts.push(signal);
      return new Promise(() => {});
    };
    void manager.connect();
    await seconds(10);
    expect(attempts.map(({ aborted }) => aborted)).toEqual([true, false]);
  });
});

describe('after a connection loss', () => {
  it.each<[reason: string, provoke: () => unknown]>([
    ['socket_done', () => phone.server.end()],
    ['socket_error', () => phone.server.fail()],
    ['pong_timeout', () => seconds(70)],
    ['recv_crypto_error', () => phone.server.send({ ...message(1), msgKey: 'f'.repeat(32) })],
    ['decode_error:FormatError', () => phone.server.sendBytes(bytes('a0'))],
    ['decode_error:FormatError', () => phone.server.sendBytes(bytes('30 00'))],
    [
      'flush_error:TimeoutError',
      () => {
        phone.server.onWrite = () => new Promise(() => {});
        return seconds(65);
      },
    ],
  ])('the client closes the socket and reconnects (%s)', async (reason, provoke) => {
    await connect();
    await provoke();
    expect(phone.log).toContain(`debug:IM transport lost: ${reason}, generation=0`);
    expect(statuses).toEqual([lost]);
    expect(phone.server.closed).toBe(true);
    await seconds(2);
    expect(phone.connections).toHaveLength(2);
    expect(manager.isSessionReady()).toBe(true);
  });

  it.each<[reason: string, prepare: () => void, after: number]>([
    ['handshake_timeout', () => (phone.reasonCode = undefined), 15],
    ['connect_error:Error', () => (options.address = 'host:'), 0],
    ['connect_error:Error', () => (options.address = ':5100'), 0],
    ['connect_error:Error', () => (phone.isServerReachable = false), 0],
    ['handshake_timeout', () => (options.addressProvider = () => new Promise(() => {})), 15],
    ['connect_error:TimeoutError', () => (phone.ports.openSocket = () => new Promise(() => {})), 5],
  ])('the client retries a connection that was never established (%s)', async (reason, prepare, after) => {
    prepare();
    void manager.connect();
    await seconds(after);
    expect(phone.log).toEqual([`debug:IM transport lost: ${reason}, generation=0`]);
    expect(statuses).toEqual([connecting, lost]);
    await seconds(2);
    expect(statuses.slice(2, 3)).toEqual([connecting]);
  });

  it('the client does not reconnect by itself if the server has refused the account', async () => {
    phone.reasonCode = 2;
    await manager.connect();
    await seconds(300);
    expect(statuses).toEqual([connecting, [lost, 2]]);
    expect(phone.connections).toHaveLength(1);
    phone.reasonCode = 1;
    await connect();
    expect(manager.isSessionReady()).toBe(true);
  });

  it('the delays between reconnects increase up to 15 s, and start again at 1.5 s after a success', async () => {
    await connect();
    phone.reasonCode = undefined;
    phone.server.end();
    const times = await nextConnectionTimes(7);
    const handshakeTimeout = 15;
    const delays = times.map((time, i) => time - (i === 0 ? 0 : times[i - 1]! + handshakeTimeout));
    expect(delays.map((delay) => Math.round(delay * 10) / 10)).toEqual([1.5, 3, 6, 12, 15, 15, 15]);
    phone.reasonCode = 1;
    await seconds(30);
    expect(manager.isSessionReady()).toBe(true);
    phone.server.end();
    expect(await nextConnectionTimes(1)).toEqual([1.5]);
  });

  it('the client ignores further packets of that connection, and a second CONNACK of an open one', async () => {
    await connect();
    const refusal = {
      type: PacketType.connack,
      reasonCode: 2,
      serverKey: '',
      salt: '',
      nodeId: '0',
    } as const;
    phone.server.send(refusal);
    expect(manager.isSessionReady()).toBe(true);
    phone.server.send(
      { ...message(1), msgKey: 'f'.repeat(32) },
      { type: PacketType.disconnect, reasonCode: 3, reason: '' },
    );
    await seconds(2);
    expect(statuses).toEqual([lost, connecting, [connected, 1], synced]);
  });
});

describe('the heartbeat', () => {
  it('sends a PING every minute, and does not answer those of the server', async () => {
    await connect();
    for (let minute = 0; minute < 3; minute++) {
      await seconds(60);
      phone.server.sendBytes(bytes('80 70 00'));
    }
    await seconds(30);
    expect(phone.server.received.slice(1)).toEqual(Array(3).fill({ type: PacketType.ping }));
    expect(statuses).toEqual([]);
  });
});

describe('when the network changes', () => {
  it('the client reconnects without backoff after the new network has been stable for 3 s', async () => {
    await connect();
    phone.network = ['mobile'];
    expect(await nextConnectionTimes(1)).toEqual([4]); // The client notices the change after 1 s, and waits 3 s.
    expect(phone.connections[0]!.closed).toBe(true);
    await seconds(0.1);
    expect(statuses).toEqual([connecting, [connected, 1], synced]);
  });

  it('the client reconnects even if the phone sets its clock back by an hour', async () => {
    await connect();
    phone.network = ['mobile'];
    await seconds(1);
    vi.setSystemTime(Date.now() - 3_600_000);
    await seconds(5);
    expect(phone.connections).toHaveLength(2);
  });

  it('the client does not interrupt a running handshake', async () => {
    phone.reasonCode = undefined;
    void manager.connect();
    await seconds(2);
    phone.network = ['mobile'];
    await seconds(12);
    expect(phone.connections.map(({ closed }) => closed)).toEqual([false]);
  });

  it('the client disconnects after two checks without a network, and reconnects when there is one', async () => {
    await connect();
    phone.network = ['none'];
    await seconds(1);
    phone.network = ['wifi'];
    await seconds(10);
    expect(statuses).toEqual([]);
    phone.network = [];
    await seconds(2);
    expect(statuses).toEqual([offline]);
    expect(manager.isOffline).toBe(true);
    await seconds(600);
    expect(phone.connections).toHaveLength(1);
    phone.network = ['wifi'];
    expect(await nextConnectionTimes(1)).toEqual([4]);
    await seconds(0.1);
    expect(statuses).toEqual([offline, connecting, connecting, [connected, 1], synced]);
  });

  it('the client goes offline after a single check without a network if it is about to connect', async () => {
    phone.network = ['none'];
    await manager.connect();
    expect(statuses).toEqual([connecting, offline]);
    expect(phone.connections).toHaveLength(0);
  });
});

describe('in the background', () => {
  it.each([
    ['keeps the connection', 29, 1],
    ['replaces the connection', 30, 2],
  ])('the client %s if the app returns after %i s', async (_, secondsAway, connectionCount) => {
    await connect();
    manager.setBackground(true);
    await seconds(secondsAway);
    manager.setBackground(false);
    await seconds(1);
    expect(phone.connections).toHaveLength(connectionCount);
    expect(manager.isSessionReady()).toBe(true);
  });

  it('the client does not reconnect after a loss, but does so immediately when the app returns', async () => {
    await connect();
    manager.setBackground(true);
    phone.server.end();
    await manager.connect();
    await seconds(20);
    expect(phone.connections).toHaveLength(1);
    manager.setBackground(false);
    await seconds(0);
    expect(phone.connections).toHaveLength(2);
    expect(manager.isSessionReady()).toBe(true);
  });

  it('the client reconnects after a loss if it should stay connected', async () => {
    await connect();
    manager.setBackground(true, true);
    phone.server.end();
    await seconds(3);
    expect(phone.connections).toHaveLength(2);
    phone.network = ['none'];
    await seconds(60);
    expect(manager.isSessionReady()).toBe(false);
    phone.network = ['mobile'];
    await seconds(10);
    expect(manager.isSessionReady()).toBe(true);
  });

  it('the client misses a network change, and notices it when the app returns', async () => {
    await connect();
    manager.setBackground(true);
    phone.network = ['mobile'];
    await seconds(1);
    manager.setBackground(false);
    await seconds(0);
    expect(phone.connections).toHaveLength(2);
    manager.setBackground(true);
    phone.network = [];
    statuses.length = 0;
    manager.setBackground(false);
    await seconds(0);
    expect(statuses).toEqual([offline]);
  });
});

describe('received messages', () => {
  it('are acknowledged with their flags after they are stored, except those with the no-persist flag', async () => {
    let stored = () => {};
    hooks.onRecv = () => new Promise((resolve) => (stored = resolve));
    await connect();
    phone.server.send(message(1, { flags: 2 }), message(2, { flags: 1 }), message(3, { flags: 6 }));
    await seconds(1);
    expect(sentAcks()).toEqual([]);
    stored();
    await seconds(0);
    expect(sentAcks()).toEqual([
      { type: PacketType.recvack, flags: 2, messageId: '9007199254740994', messageSeq: 1 },
      { type: PacketType.recvack, flags: 6, messageId: '9007199254740996', messageSeq: 3 },
    ]);
  });

  it('are stored in order, and collected into a batch while the previous one is being stored', async () => {
    const store = hooks.onRecv;
    hooks.onRecv = async (packets) => {
      await new Promise((resolve) => setTimeout(resolve, 100));
      await store(packets);
    };
    await connect();
    phone.server.send(message(1), message(2));
    phone.server.send(message(3));
    phone.server.send(message(4), ackOfUnknownMessage, message(5));
    await seconds(1);
    expect(stored).toEqual([
      ['m1', 'm2'],
      ['m3', 'm4', 'm5'],
    ]);
    expect(sentAcks().map(({ messageSeq }) => messageSeq)).toEqual([1, 2, 3, 4, 5]);
  });

  it('are stored one by one if their batch fails, and not acknowledged if they fail again', async () => {
    const store = hooks.onRecv;
    hooks.onRecv = async (packets) => {
      if (packets.some(({ clientMsgNo }) => clientMsgNo === 'm2')) throw new TypeError('Disk full');
      await store(packets);
    };
    await connect();
    phone.server.send(message(1), message(2), message(3));
    await seconds(0);
    expect(stored).toEqual([['m1'], ['m3']]);
    expect(sentAcks().map(({ messageSeq }) => messageSeq)).toEqual([1, 3]);
    expect(phone.log).toContain('error:Received message save failed: TypeError');
  });

  it('are neither stored nor acknowledged once their connection is lost', async () => {
    hooks.onRecv = () => new Promise((resolve) => setTimeout(resolve, 5000));
    const onRecv = vi.spyOn(hooks, 'onRecv');
    await connect();
    phone.server.send(message(1));
    phone.server.send(message(2));
    phone.server.end();
    await seconds(10);
    expect(onRecv).toHaveBeenCalledOnce();
    expect(phone.connections).toHaveLength(2);
    expect(phone.connections.flatMap(({ received }) => received.map(({ type }) => type))).toEqual([
      PacketType.connect,
      PacketType.connect,
    ]);
  });
});

it('logs out and does not reconnect when the server sends DISCONNECT', async () => {
  await connect();
  phone.server.send({ type: PacketType.disconnect, reasonCode: 3, reason: 'Elsewhere' });
  await seconds(300);
  expect(statuses).toEqual([lost, [kicked, 3]]);
  expect(options.uid).toBe('');
  expect(phone.connections).toHaveLength(1);
  expect(vi.getTimerCount()).toBe(0);
});
