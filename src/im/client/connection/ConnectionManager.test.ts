/*
 * Runs a ConnectionManager against a simulated phone and server on a fake clock, then checks the
 * reported statuses, the sockets opened and the packets the server received. `beforeEach` rebuilds
 * the shared variables; the manager reads `options` through a callback and keeps the same `hooks`
 * object, so a test can change either after construction. Timers fire only while a test advances
 * the clock. The `connect` helper clears `statuses` at its end, so expectations after it list just
 * what followed.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { ImOptions } from '../ImOptions';
import { type ConnackPacket, MessageFlag, PacketType, type RecvackPacket } from '../wire/packets';
import { bytes } from '../wire/testBytes';
import type { ConnectionHooks } from './ConnectionHooks';
import { ConnectionManager } from './ConnectionManager';
import { ConnectionStatus } from './ConnectionStatus';
import { message, REFUSED, TestPhone } from './testPhone';

/**
 * The CONNECT packet is expected to carry exactly this time, because a handshake with the
 * simulated server takes no fake time.
 */
const START = 1_700_000_000_000;
/**
 * How long the tests expect an unanswered handshake to last. The backoff test subtracts it to
 * isolate the retry delays.
 */
const HANDSHAKE_TIMEOUT_S = 15;
/**
 * Tests that run for minutes must send this regularly, or the client gives up with `pong_timeout`.
 */
const PONG = '80';

/** Advances the fake clock. */
const seconds = (count: number) => vi.advanceTimersByTimeAsync(count * 1000);

let phone: TestPhone;
let options: ImOptions;
/** The names of the reported statuses, with the server's reason code if there is one. */
let statuses: string[];
/** The stored messages, as one list for each batch. */
let stored: string[][];
/**
 * Tests replace single members, which works because the hooks are looked up on this object at the
 * time of the call. Assigning a whole new object here would not reach the manager.
 */
let hooks: ConnectionHooks;
let manager: ConnectionManager;

beforeEach(() => {
  // Comes first so that everything built below already sees the fake clock.
  vi.useFakeTimers({ now: START });
  phone = new TestPhone();
  options = new ImOptions('u1', 'token', 'im.test:5100');
  statuses = [];
  stored = [];
  hooks = {
    // Each call adds one list, so the nesting of `stored` shows how messages were batched. `void`
    // drops the number that `push` returns.
    onRecv: async (packets) => void stored.push(packets.map(({ clientMsgNo }) => clientMsgNo)),
    onSendack: async () => {},
    onSendFailed: async () => {},
    onConnected: async () => {},
    // Calling `done` is what makes the manager report `synced`; a hook that never calls it leaves
    // the status at `connected`.
    syncConversations: async (done) => done(),
    // Without credentials, a later `connect` stops the client instead of opening a socket.
    onLogout: async () => {
      options.uid = '';
      options.token = '';
    },
  };
  // The callback reads the variable anew each time, so assigning another ImOptions to `options`
  // acts like switching accounts.
  manager = new ConnectionManager(phone.ports, () => options, hooks);
  manager.statusChanged.add('test', (status, reasonCode) =>
    statuses.push(reasonCode === undefined ? nameOf(status) : `${nameOf(status)} ${reasonCode}`),
  );
});

afterEach(() => {
  // Also discards the fake timers still pending, such as the network checks of a connected
  // manager, so they can't run into the next test.
  vi.useRealTimers();
});

function nameOf(status: number): string {
  return Object.entries(ConnectionStatus).find(([, value]) => value === status)![0];
}

/**
 * Awaits the whole opening, so it suits only tests where opening needs no fake time. Where the
 * socket or address hangs, tests use `void manager.connect()` and advance the clock themselves;
 * awaiting there would never end.
 */
async function connect(): Promise<void> {
  await manager.connect();
  // Advancing by zero still runs timers that are due and lets pending promises settle.
  await seconds(0);
  statuses.length = 0;
}

/**
 * Advances the fake clock until the client has opened `count` more sockets, and returns when, in seconds from
 * now.
 */
async function nextConnectionTimes(count: number): Promise<number[]> {
  const start = Date.now();
  const times: number[] = [];
  let previousLength = phone.connections.length;
  // The limit is in fake time. If the client stops reconnecting, the loop ends after 300 s with
  // too few times, and the expectation fails instead of the test hanging.
  while (times.length < count && Date.now() - start < 300_000) {
    await vi.advanceTimersByTimeAsync(100);
    // Times have a resolution of 0.1 s, and two sockets opened within the same step would count as
    // one.
    if (phone.connections.length > previousLength) times.push((Date.now() - start) / 1000);
    previousLength = phone.connections.length;
  }
  return times;
}

const sentAcks = () =>
  phone.server.received.filter((packet): packet is RecvackPacket => packet.type === PacketType.recvack);

describe('ConnectionManager', () => {
  it('opens only one connection if `connect` is called twice', async () => {
    await manager.connect();
    // The first call has already set the current attempt, so this one returns before it creates
    // another.
    await manager.connect();
    await seconds(0);
    expect(statuses).toEqual(['connecting', 'connected 1', 'synced']);
    expect(phone.connections).toHaveLength(1);
    expect(phone.server.address).toBe('im.test 5100');
    expect(manager.isSessionReady()).toBe(true);
  });

  it('sends the account’s credentials when it connects', async () => {
    await connect();
    expect(phone.server.received).toEqual([
      expect.objectContaining({
        version: 4,
        deviceFlag: 0,
        deviceID: expect.stringMatching(/^[0-9a-f]{12}4[0-9a-f]{3}[89ab][0-9a-f]{15}F$/),
        uid: 'u1',
        token: 'token',
        clientTimestamp: START,
      }),
    ]);
  });

  it('reports the id of the server node after connecting', async () => {
    let info: unknown;
    manager.statusChanged.add('info', (status, _reasonCode, connection) => {
      // The manager passes the info only while the attempt is ready, so this also checks that the
      // attempt is ready before `connected` is reported. `synced` carries the info too and is left
      // out here.
      if (status === ConnectionStatus.connected) info = connection;
    });
    await connect();
    expect(info).toEqual({ nodeId: '3' });
  });

  it('stays connected when a status listener throws an error', async () => {
    manager.statusChanged.add('broken', () => {
      throw new Error('A listener of the app');
    });
    await manager.connect();
    await seconds(0);
    expect(statuses).toEqual(['connecting', 'connected 1', 'synced']);
    expect(phone.log.filter((line) => line.startsWith('error:'))).toEqual(
      Array(3).fill('error:Connection status listener failed: Error (broken)'),
    );
  });

  it('reconnects with the same device id and protocol version', async () => {
    phone.serverVersion = 3;
    await connect();
    await manager.disconnect();
    await connect();
    const [first, second] = phone.connections.map(({ received }) => received[0]);
    const { deviceID } = first as { deviceID: string };
    // A new client offers version 4, as the credentials test shows. Expecting 3 here means that
    // the version of the first server answer outlives `disconnect`.
    expect(second).toMatchObject({ version: 3, deviceID });
  });

  it('uses a different device id for each account', async () => {
    await connect();
    options = new ImOptions('u9', 'token9', 'im.test:5100');
    // There is no `disconnect` in between: the changed account alone makes the old attempt
    // outdated, and `connect` tears it down before opening the new one.
    await connect();
    const [first, second] = phone.connections.map(({ received }) => received[0]);
    const { deviceID } = first as { deviceID: string };
    expect(phone.connections[0]!.isClosed).toBe(true);
    expect(second).toMatchObject({ version: 4, uid: 'u9' });
    expect(second).not.toMatchObject({ deviceID });
  });

  it.each([
    ['account id', new ImOptions('', 'token', 'im.test:5100')],
    ['token', new ImOptions('u1', '', 'im.test:5100')],
    ['server address', new ImOptions('u1', 'token', '')],
  ])('doesn’t connect if the %s is missing', async (_, incomplete) => {
    options = incomplete;
    await manager.connect();
    // Long enough to reveal a retry or a network check. A missing id or token stops the client,
    // and a missing address returns before the checks start; neither path reports a status.
    await seconds(60);
    expect(phone.connections).toHaveLength(0);
    expect(statuses).toEqual([]);
  });

  it('retries a failed conversation sync with increasing delays', async () => {
    const syncTimes: number[] = [];
    hooks.syncConversations = async (done) => {
      syncTimes.push((Date.now() - START) / 1000);
      if (syncTimes.length < 6) throw new Error('No answer');
      done();
    };
    await connect();
    for (let minute = 0; minute < 4; minute++) {
      await seconds(60);
      // Keeps the connection alive during the four minutes. A reconnection would start a new sync
      // and spoil the times.
      phone.server.sendBytes(bytes(PONG));
    }
    // The gaps are 15, 30, 60, 60 and 60 s: the delay doubles up to one minute. The sixth call
    // succeeds, so `synced` is reported once.
    expect(syncTimes).toEqual([0, 15, 45, 105, 165, 225]);
    expect(statuses).toEqual(['synced']);
  });

  it('closes a socket that opens after the client has disconnected', async () => {
    const open = phone.ports.openSocket;
    phone.ports.openSocket = async (...address) => {
      // The socket opens at 1 s, but `disconnect` runs at 0.5 s. The attempt must then close the
      // late socket itself, since the manager no longer refers to it.
      await new Promise((resolve) => setTimeout(resolve, 1000));
      return open(...address);
    };
    void manager.connect();
    await seconds(0.5);
    await manager.disconnect();
    await seconds(60);
    expect(phone.connections).toMatchObject([{ isClosed: true, received: [] }]);
    // The single `lost` comes from `disconnect`. The abandoned attempt adds none, because `onLost`
    // ignores attempts that aren't current.
    expect(statuses).toEqual(['connecting', 'lost']);
  });

  it('aborts a socket that doesn’t open in time', async () => {
    const signals: AbortSignal[] = [];
    phone.ports.openSocket = (_host, _port, signal) => {
      signals.push(signal);
      return new Promise(() => {});
    };
    void manager.connect();
    await seconds(10);
    // The first attempt times out at 5 s and the retry follows 1.5 s later, at 6.5 s. At 10 s the
    // second socket has been opening for 3.5 s and is still within its limit.
    expect(signals.map(({ aborted }) => aborted)).toEqual([true, false]);
  });

  it('sends exactly one PING per minute, even if the server sends PINGs too', async () => {
    const PING_AND_PONG = '70 00 80';
    await connect();
    for (let minute = 0; minute < 3; minute++) {
      await seconds(60);
      phone.server.sendBytes(bytes(PING_AND_PONG));
    }
    await seconds(30);
    // `slice(1)` skips CONNECT. The list covers everything else the client sent, so it also shows
    // that the server's PINGs get no reply. The extra 30 s would reveal a shifted or additional
    // PING.
    expect(phone.server.received.slice(1)).toEqual(Array(3).fill({ type: PacketType.ping }));
    expect(statuses).toEqual([]);
  });

  it('stays connected if the server sends a second CONNACK', async () => {
    await connect();
    const refusal: ConnackPacket = {
      type: PacketType.connack,
      reasonCode: REFUSED,
      serverKey: '',
      salt: '',
      nodeId: '0',
    };
    // Handled like a first CONNACK, this refusal would end in `onRejected`, which stops the client
    // for good.
    phone.server.send(refusal);
    await seconds(2);
    expect(manager.isSessionReady()).toBe(true);
    expect(statuses).toEqual([]);
  });

  it('logs out and doesn’t reconnect when the server sends DISCONNECT', async () => {
    await connect();
    phone.server.send({ type: PacketType.disconnect, reasonCode: 3, reason: 'Elsewhere' });
    await seconds(300);
    // `lost` comes first because `onKicked` awaits the complete logout before it reports `kicked`.
    expect(statuses).toEqual(['lost', 'kicked 3']);
    expect(options.uid).toBe('');
    expect(phone.connections).toHaveLength(1);
    // Proves that network checks, PINGs and retries have all ended; a leftover timer could bring a
    // logged-out client back.
    expect(vi.getTimerCount()).toBe(0);
  });
});

describe('a client whose connection fails', () => {
  const wrongSignature = { msgKey: 'f'.repeat(32) };

  // The table is evaluated while the tests are being collected, before `beforeEach` has assigned
  // `phone`. Its rows must therefore reach `phone` inside functions.
  it.each<[event: string, reason: string, provoke: () => unknown]>([
    ['the server closes the socket', 'socket_done', () => phone.server.end()],
    ['the socket fails', 'socket_error', () => phone.server.fail()],
    ['the server answers no PING', 'pong_timeout', () => seconds(70)],
    [
      'a message has a wrong signature',
      'recv_crypto_error',
      () => phone.server.send(message(1, wrongSignature)),
    ],
    ['a frame has an unknown type', 'decode_error:FormatError', () => phone.server.sendBytes(bytes('a0'))],
    [
      'the server sends a SEND packet',
      'decode_error:FormatError',
      () => phone.server.sendBytes(bytes('30 00')),
    ],
    [
      'data can’t be written to the socket',
      'flush_error:TimeoutError',
      () => {
        phone.server.onWrite = () => new Promise(() => {});
        // The PING after 60 s is the first write to get stuck, and its timeout has passed by 65 s.
        // The wait must end less than 1.5 s after the loss, or the retry would add statuses to the
        // expected `lost`.
        return seconds(65);
      },
    ],
  ])('closes the socket and reconnects if %s', async (_, reason, provoke) => {
    await connect();
    await provoke();
    // The attempt keeps the generation it was created with, so the first connection logs 0
    // although `tearDown` raises the manager's counter.
    expect(phone.log).toContain(`debug:IM transport lost: ${reason}, generation=0`);
    expect(statuses).toEqual(['lost']);
    expect(phone.server.isClosed).toBe(true);
    await seconds(2);
    expect(phone.connections).toHaveLength(2);
    expect(manager.isSessionReady()).toBe(true);
  });

  it.each<[problem: string, reason: string, prepare: () => void, failsAfter: number]>([
    [
      'the server doesn’t answer CONNECT',
      'handshake_timeout',
      () => (phone.loginReply = 'none'),
      HANDSHAKE_TIMEOUT_S,
    ],
    [
      'the server’s address doesn’t load',
      'handshake_timeout',
      () => (options.addressProvider = () => new Promise(() => {})),
      HANDSHAKE_TIMEOUT_S,
    ],
    ['the address has no port', 'connect_error:Error', () => (options.address = 'host:'), 0],
    ['the address has no host', 'connect_error:Error', () => (options.address = ':5100'), 0],
    ['the server is unreachable', 'connect_error:Error', () => (phone.isServerReachable = false), 0],
    [
      'the socket doesn’t open',
      'connect_error:TimeoutError',
      () => (phone.ports.openSocket = () => new Promise(() => {})),
      5,
    ],
  ])('tries again if %s', async (_, reason, prepare, failsAfter) => {
    prepare();
    void manager.connect();
    // A stalled address provider fails after the same 15 s as a missing CONNACK, so the handshake
    // limit includes loading the address. Opening the socket has its own limit of 5 s.
    await seconds(failsAfter);
    expect(phone.log).toEqual([`debug:IM transport lost: ${reason}, generation=0`]);
    expect(statuses).toEqual(['connecting', 'lost']);
    await seconds(2);
    // Checks one entry rather than the list, because an attempt that fails at once has already
    // added another `lost` by now.
    expect(statuses[2]).toBe('connecting');
  });

  it('doesn’t reconnect by itself if the server has rejected the login', async () => {
    phone.loginReply = 'refused';
    await manager.connect();
    // `onRejected` stops the network checks as well as the retries, so nothing but a new call of
    // `connect` can open a socket.
    await seconds(300);
    expect(statuses).toEqual(['connecting', `lost ${REFUSED}`]);
    expect(phone.connections).toHaveLength(1);
    phone.loginReply = 'accepted';
    await connect();
    expect(manager.isSessionReady()).toBe(true);
  });

  it('waits longer before each new attempt, up to 15 s', async () => {
    await connect();
    phone.loginReply = 'none';
    phone.server.end();
    const times = await nextConnectionTimes(7);
    // Each unanswered attempt lasts 15 s before the next delay begins. With sockets at 1.5, 19.5
    // and 40.5 s, the delays are 1.5, then 19.5 - 16.5 = 3, then 40.5 - 34.5 = 6.
    const delays = times.map((time, i) => time - (i === 0 ? 0 : times[i - 1]! + HANDSHAKE_TIMEOUT_S));
    expect(delays.map((delay) => Math.round(delay * 10) / 10)).toEqual([1.5, 3, 6, 12, 15, 15, 15]);
  });

  it('resets the retry delay after a successful reconnection', async () => {
    await connect();
    phone.isServerReachable = false;
    phone.server.end();
    // Attempts fail at 1.5, 4.5, 10.5 and 22.5 s. The next one, at 37.5 s, finds the server
    // reachable again.
    await seconds(30);
    phone.isServerReachable = true;
    await seconds(30);
    expect(manager.isSessionReady()).toBe(true);
    phone.server.end();
    // Without the reset in `onAccepted`, this delay would be 15 s.
    expect(await nextConnectionTimes(1)).toEqual([1.5]);
  });

  it('ignores further packets from the failed connection', async () => {
    await connect();
    // Both packets arrive together. The bad signature closes the connection, so the DISCONNECT
    // behind it must not log the account out; `kicked 3` would show that it did.
    phone.server.send(message(1, wrongSignature), {
      type: PacketType.disconnect,
      reasonCode: 3,
      reason: '',
    });
    await seconds(2);
    expect(statuses).toEqual(['lost', 'connecting', 'connected 1', 'synced']);
  });
});

describe('a client whose network changes', () => {
  it('waits until the new network is stable, and then reconnects', async () => {
    const secondsUntilNoticed = 1;
    await connect();
    phone.network = ['mobile'];
    // One second until a check sees the new network, then three seconds in which it must stay the
    // same.
    expect(await nextConnectionTimes(1)).toEqual([secondsUntilNoticed + 3]);
    expect(phone.connections[0]!.isClosed).toBe(true);
    await seconds(0.1);
    // There is no `lost`, because a replaced connection is torn down without a status.
    expect(statuses).toEqual(['connecting', 'connected 1', 'synced']);
  });

  it('reconnects even if the phone’s clock is set back by an hour', async () => {
    await connect();
    phone.network = ['mobile'];
    await seconds(1);
    // Moves the date but not the timers. A plain time difference would now be about minus one
    // hour, and the three-second wait would seem unfinished for that long.
    vi.setSystemTime(Date.now() - 3_600_000);
    await seconds(5);
    expect(phone.connections).toHaveLength(2);
  });

  it('doesn’t interrupt a running handshake', async () => {
    phone.loginReply = 'none';
    void manager.connect();
    await seconds(2);
    phone.network = ['mobile'];
    // Ends at 14 s, after the new network has become stable but before the handshake times out at
    // 15 s.
    await seconds(12);
    expect(phone.connections).toMatchObject([{ isClosed: false }]);
  });

  it('stays connected if the network is gone for only a moment', async () => {
    await connect();
    phone.network = ['none'];
    await seconds(1);
    phone.network = ['wifi'];
    // The check after one second sees no network, but the next finds it restored. A single failed
    // check must not close the connection.
    await seconds(10);
    expect(statuses).toEqual([]);
    expect(phone.connections).toHaveLength(1);
  });

  it('disconnects without a network, and reconnects when the network returns', async () => {
    await connect();
    phone.network = [];
    await seconds(2);
    expect(statuses).toEqual(['offline']);
    expect(manager.isOffline).toBe(true);
    await seconds(600);
    expect(phone.connections).toHaveLength(1);

    phone.network = ['wifi'];
    // Again one second to notice the network and three to trust it as stable.
    expect(await nextConnectionTimes(1)).toEqual([4]);
    await seconds(0.1);
    // The first `connecting` is reported when the network returns, the second when the new attempt
    // starts.
    expect(statuses).toEqual(['offline', 'connecting', 'connecting', 'connected 1', 'synced']);
  });

  it('doesn’t try to connect while there is no network', async () => {
    phone.network = ['none'];
    await manager.connect();
    // The opening begins with a network query whose result counts immediately, so `offline` needs
    // no second check.
    expect(statuses).toEqual(['connecting', 'offline']);
    expect(phone.connections).toHaveLength(0);
  });
});

describe('a client whose app goes to the background', () => {
  it.each([
    ['keeps its connection', 29, 1],
    ['replaces its connection', 30, 2],
  ])('%s if the app returns after %i seconds', async (_, secondsAway, connectionCount) => {
    await connect();
    manager.setBackground(true);
    // The limit is inclusive: exactly 30 s in the background already replaces the connection.
    await seconds(secondsAway);
    manager.setBackground(false);
    await seconds(1);
    expect(phone.connections).toHaveLength(connectionCount);
    expect(manager.isSessionReady()).toBe(true);
  });

  it('doesn’t reopen a lost connection until the app returns', async () => {
    await connect();
    manager.setBackground(true);
    phone.server.end();
    // Even an explicit call does nothing while the app is paused.
    await manager.connect();
    await seconds(20);
    expect(phone.connections).toHaveLength(1);
    manager.setBackground(false);
    // The return connects at once instead of waiting for a retry delay.
    await seconds(0);
    expect(phone.connections).toHaveLength(2);
    expect(manager.isSessionReady()).toBe(true);
  });

  it('reopens a lost connection immediately if the `keepConnection` option is set', async () => {
    const keepConnection = true;
    await connect();
    manager.setBackground(true, { keepConnection });
    phone.server.end();
    // Covers the first retry delay of 1.5 s.
    await seconds(3);
    expect(phone.connections).toHaveLength(2);
    phone.network = ['none'];
    await seconds(60);
    expect(manager.isSessionReady()).toBe(false);
    phone.network = ['mobile'];
    // Network checks continue in the background with this option, so the client notices the new
    // network without the app returning.
    await seconds(10);
    expect(manager.isSessionReady()).toBe(true);
  });

  it('reconnects if the network has changed when the app returns', async () => {
    await connect();
    manager.setBackground(true);
    phone.network = ['mobile'];
    await seconds(1);
    manager.setBackground(false);
    // No time passes because the check on return skips the three-second wait for a stable network.
    await seconds(0);
    expect(phone.connections).toHaveLength(2);
  });

  it('reconnects if the app returns just after it has noticed a new network', async () => {
    await connect();
    phone.network = ['mobile'];
    await seconds(1);
    manager.setBackground(true);
    // The app was away for no time at all, so the 30 s rule doesn't apply. The network already
    // noticed but still waiting to become stable must count as a change here, not as the known
    // network.
    manager.setBackground(false);
    await seconds(0);
    expect(phone.connections).toMatchObject([{ isClosed: true }, { isClosed: false }]);
  });

  it('reports the status “offline” if the app returns without a network', async () => {
    await connect();
    manager.setBackground(true);
    phone.network = [];
    manager.setBackground(false);
    await seconds(0);
    expect(statuses).toEqual(['offline']);
  });
});

describe('a received message', () => {
  it('is acknowledged only after it has been stored', async () => {
    const flags = MessageFlag.unread | MessageFlag.third;
    let finishStoring = () => {};
    // `finishStoring` becomes the real resolver only when the hook is called, so the message must
    // have arrived before the test calls it.
    hooks.onRecv = () => new Promise((resolve) => (finishStoring = resolve));
    await connect();
    // The id exceeds Number.MAX_SAFE_INTEGER and is expected back as the same string. The flags
    // must return unchanged too.
    phone.server.send(message(1, { flags, messageId: '9007199254740994' }));
    await seconds(1);
    expect(sentAcks()).toEqual([]);
    finishStoring();
    await seconds(0);
    expect(sentAcks()).toEqual([
      { type: PacketType.recvack, flags, messageId: '9007199254740994', messageSeq: 1 },
    ]);
  });

  it('isn’t acknowledged if it has the no-persist flag', async () => {
    await connect();
    phone.server.send(message(1, { flags: MessageFlag.noPersist }), message(2));
    await seconds(0);
    // The ordinary second message shows that acknowledging works at all, so the missing first one
    // is due to its flag.
    expect(sentAcks().map(({ messageSeq }) => messageSeq)).toEqual([2]);
  });

  it('is batched with other new messages while the database is busy', async () => {
    const ackOfUnknownMessage = {
      type: PacketType.sendack,
      messageId: '1',
      clientSeq: 1,
      messageSeq: 1,
      reasonCode: 1,
    } as const;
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
    // The first two arrive together and start the 100 ms write. The other three queue up meanwhile
    // and form one batch, which the SENDACK between m4 and m5 doesn't split.
    expect(stored).toEqual([
      ['m1', 'm2'],
      ['m3', 'm4', 'm5'],
    ]);
    expect(sentAcks().map(({ messageSeq }) => messageSeq)).toEqual([1, 2, 3, 4, 5]);
  });

  it('doesn’t block the next messages if storing it fails', async () => {
    const store = hooks.onRecv;
    hooks.onRecv = async (packets) => {
      // Rejects a whole batch that contains m2, before anything in it is stored.
      if (packets.some(({ clientMsgNo }) => clientMsgNo === 'm2')) throw new TypeError('Disk full');
      await store(packets);
    };
    await connect();
    phone.server.send(message(1), message(2), message(3));
    await seconds(0);
    // Separate lists show that the messages of the failed batch are stored one by one. m2 stays
    // unacknowledged.
    expect(stored).toEqual([['m1'], ['m3']]);
    expect(sentAcks().map(({ messageSeq }) => messageSeq)).toEqual([1, 3]);
    expect(phone.log).toContain('error:Received message save failed: TypeError');
  });

  it('isn’t stored if the connection has closed, because the server will resend the message', async () => {
    hooks.onRecv = () => new Promise((resolve) => setTimeout(resolve, 5000));
    // The spy must wrap the replacement above; in the opposite order, the assignment would remove
    // it.
    const onRecv = vi.spyOn(hooks, 'onRecv');
    await connect();
    phone.server.send(message(1));
    phone.server.send(message(2));
    phone.server.end();
    await seconds(10);
    // The first write was running when the socket closed. The second message was still waiting and
    // is dropped.
    expect(onRecv).toHaveBeenCalledOnce();
    // `toMatchObject` also compares array lengths, so CONNECT is all that either server connection
    // received. The write that finishes after 5 s sends no RECVACK, not even over the new
    // connection.
    expect(phone.connections).toMatchObject([
      { received: [{ type: PacketType.connect }] },
      { received: [{ type: PacketType.connect }] },
    ]);
  });
});
