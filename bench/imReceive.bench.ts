/*
 * Compares the client's whole path for incoming messages with the least work that could store
 * them. Both measurements use the same packets, which are built once in advance. One writes
 * finished rows straight to a database in memory; the other sends the packets as bytes through a
 * test connection and waits for the acknowledgements. The ratio of the two is limited, as it
 * depends less on the machine's speed than the times do.
 */
import sqlite3InitModule from '@sqlite.org/sqlite-wasm';
import { message, TestPhone } from '@/im/client/connection/testPhone';
import { ImClient } from '@/im/client/ImClient';
import { ImOptions } from '@/im/client/ImOptions';
import type { ImApi } from '@/im/client/messages/ImApi';
import { memoryStores } from '@/im/client/store/memoryStores';
import { messageFromPacket } from '@/im/client/store/messageFromServer';
import { migrate } from '@/im/client/store/migrate';
import { SqlHandle } from '@/im/client/store/SqlHandle';
import { schemaScripts } from '@/im/client/store/sql';
import { messageColumns } from '@/im/client/store/tables';
import { PacketType } from '@/im/client/wire/packets';
import type { Measurement } from '../scripts/bench';
import { median } from './median';

export const name = 'Receiving messages, compared with only inserting their rows';

const MESSAGES = 20_000;
const ROUNDS = 5;
/** How many bytes a socket delivers at a time. */
const CHUNK = 64 * 1024;
/** How many rows a transaction inserts, in the fastest possible case. */
const ROWS_PER_TRANSACTION = 200;

const payload = JSON.stringify({ type: 1, content: 'See you at the lake at seven? Bring something warm.' });
/**
 * Messages are numbered from 1, so each is a distinct message and none repeats an earlier one.
 */
const packets = Array.from({ length: MESSAGES }, (_, i) => message(i + 1, { payload }));
/**
 * `setImmediate` gives way to the event loop, so that the client can process what it has received.
 * Awaiting a resolved promise wouldn't let timers or input run.
 */
const nextTurn = () => new Promise((resolve) => setImmediate(resolve));

/** Measures the fastest possible case for comparison: only inserting the rows, in batches. */
async function insertPlainly(): Promise<number> {
  const sqlite = await sqlite3InitModule();
  const db = new SqlHandle(sqlite, new sqlite.oo1.DB(':memory:'));
  migrate(db, schemaScripts, 0);
  const sql = `INSERT ${messageColumns.insert}`;
  // The rows are prepared before the clock starts, so converting the packets doesn't count as
  // inserting.
  const rows = packets.map((packet, index) =>
    messageColumns.values({ ...messageFromPacket(packet, 'u1'), clientSeq: index + 1 }),
  );
  const start = performance.now();
  // The 20,000 rows go into 100 transactions of 200. The last slice may be shorter if the numbers
  // change.
  for (let at = 0; at < rows.length; at += ROWS_PER_TRANSACTION) {
    db.transaction(() => {
      for (const row of rows.slice(at, at + ROWS_PER_TRANSACTION)) db.run(sql, row);
    });
  }
  const time = performance.now() - start;
  db.close();
  return time;
}

/** Measures the time from sending the first byte until the app has acknowledged all messages. */
async function receive(): Promise<number> {
  const phone = new TestPhone();
  // The API is an empty object, so this scenario has to work without calling any of its methods.
  const im = new ImClient(phone.ports, memoryStores(), {} as ImApi);
  await im.setup(new ImOptions('u1', 'token', 'im.test:5100'));
  await im.connection.connect();
  // Encoding the packets is the server's work, so it is done before the clock starts.
  const stream = phone.server.bytesOf(packets);
  const acknowledged = () => phone.server.received.filter(({ type }) => type === PacketType.recvack).length;
  const start = performance.now();
  // The bytes are cut without regard to packets, as on a real socket. A packet may therefore begin
  // in one chunk and end in the next, and the client has to join the parts.
  for (let at = 0; at < stream.length; at += CHUNK) {
    phone.server.sendBytes(stream.slice(at, at + CHUNK));
    await nextTurn();
  }
  // Sending ends before the client has finished. The clock runs on until there are as many
  // acknowledgements as messages.
  while (acknowledged() < MESSAGES) await nextTurn();
  const time = performance.now() - start;
  await im.connection.disconnect();
  return time;
}

export async function measure(): Promise<Measurement[]> {
  const inserts: number[] = [];
  const receipts: number[] = [];
  // Alternates between the two, so that a slow moment on the machine is less likely to affect just
  // one of them.
  for (let round = 0; round < ROUNDS; round++) {
    inserts.push(await insertPlainly());
    receipts.push(await receive());
  }
  // Converts milliseconds for all messages to microseconds for one: 400 ms / 20,000 × 1000 = 20
  // µs.
  const perMessage = (times: number[]) => (median(times) / MESSAGES) * 1000;
  const [inserted, received] = [perMessage(inserts), perMessage(receipts)];
  return [
    { what: 'inserting a row, in batches', value: inserted, unit: 'µs' },
    { what: 'receiving, storing and acknowledging a message', value: received, unit: 'µs' },
    { what: 'relative to inserting the row', value: received / inserted, unit: '', limit: 2 },
  ];
}
