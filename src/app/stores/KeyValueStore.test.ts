/*
 * Checks that the store answers from memory, whatever happens to the storage beneath it, and that
 * protected values end up only in the protected table. Most tests start an app and inspect its
 * tables. The last two call `KeyValueStore.load` on their own tables, so that they can load
 * repeatedly from the same data, as restarts would.
 */
import { expect, it, vi } from 'vitest';
import { MemoryTable } from '@/device/storage/MemoryTable';
import { PlainStorage } from '@/device/storage/TextStorage';
import { startTestApp } from '@/test/startTestApp';
import { KeyValueStore } from './KeyValueStore';

it('KeyValueStore returns a new value before it is written to the phone’s storage', async () => {
  // The writes below aren't awaited on purpose: a setter changes the map in memory before it
  // returns its promise.
  const { store } = (await startTestApp()).services;
  void store.setString('phone', '13800000001');
  void store.setStringList('7_report_post_list', ['1', '2']);
  void store.setBool('safety_tip_showed_quon-2', true);
  expect(store.getString('phone')).toBe('13800000001');
  expect(store.getStringList('7_report_post_list')).toEqual(['1', '2']);
  expect(store.getBool('safety_tip_showed_quon-2')).toBe(true);
});

it('KeyValueStore returns an empty value for a removed or missing key', async () => {
  const { store } = (await startTestApp({ preferences: { phone: '13800000001' } })).services;
  await store.remove('phone');
  expect(store.getString('phone')).toBe('');
  expect(store.getInt('user_status')).toBe(0);
  expect(store.getStringList('post_like_list_7')).toEqual([]);
});

/** How a table reacts to all changes while the phone's storage is full. */
const failFull = async () => {
  // It has to be a DOMException, because the store turns only this type into false and rethrows
  // other errors.
  throw new DOMException('', 'UnknownError');
};

it('KeyValueStore keeps changes in memory if the phone’s storage is full', async () => {
  const { services, tables } = await startTestApp({ preferences: { theme_code: '1' } });
  // The methods are replaced after the start, so loading the preferences isn't affected.
  Object.assign(tables.preferences, { write: failFull, remove: failFull });
  expect(await services.store.setString('theme_code', '2')).toBe(false);
  expect(services.store.getString('theme_code')).toBe('2');
  await services.store.remove('theme_code');
  expect(services.store.getString('theme_code')).toBe('');
});

it('KeyValueStore treats a damaged value as missing', async () => {
  const { services, tables } = await startTestApp({ preferences: { user_status: 4 } });
  // The closing quote is missing, so `JSON.parse` throws and the entry is skipped. A second store
  // is loaded below because the first one read the table before this write.
  await tables.preferences.write(new Map([['theme_code', '"2']]));
  const { preferences, protectedPreferences } = services.device;
  const store = await KeyValueStore.load(preferences, protectedPreferences);
  expect(store.getString('theme_code')).toBe('');
  expect(store.getInt('user_status')).toBe(4);
});

it('KeyValueStore stores secrets only in the phone’s protected storage', async () => {
  const { services, tables } = await startTestApp({ preferences: { token: 'old', user_status: 4 } });
  expect(services.store.getString('token')).toBe('old');
  await services.store.setString('7_im_token', 'secret');
  // The token was moved to the protected table while the app started, and '7_im_token' was written
  // there directly.
  expect(await tables.preferences.keys()).toEqual(['user_status']);
  expect(Object.fromEntries(await tables.protected.readAll())).toEqual({
    token: '"old"',
    '7_im_token': '"secret"',
  });
});

it('KeyValueStore loads secrets of old versions even if there is no space to encrypt them', async () => {
  const plain = new MemoryTable(new Map([['token', '"old"']]));
  const secret = new MemoryTable<string>();
  const load = () => KeyValueStore.load(new PlainStorage(plain), new PlainStorage(secret));
  const write = vi.spyOn(secret, 'write').mockImplementation(failFull);
  const store = await load();
  expect(store.getString('token')).toBe('old');

  write.mockRestore();
  // This writes only to the protected table, so the plain one still holds "old". The next load
  // finds the key in both, deletes the plain copy and lets the protected value win.
  await store.setString('token', 'new');
  // The first start deletes the old, unencrypted value. It must not replace the new one at either start.
  for (let start = 1; start <= 2; start++) expect((await load()).getString('token')).toBe('new');
  expect(await plain.keys()).toEqual([]);
});

it('KeyValueStore removes a secret that an old version stored, even if it was never encrypted', async () => {
  const plain = new MemoryTable(new Map([['token', '"old"']]));
  const secret = new MemoryTable<string>();
  const load = () => KeyValueStore.load(new PlainStorage(plain), new PlainStorage(secret));
  const write = vi.spyOn(secret, 'write').mockImplementation(failFull);
  const store = await load();
  // Storage works again, so a plain copy that survived the removal would be encrypted by the next
  // load and the token would be back.
  write.mockRestore();
  await store.remove('token');
  expect((await load()).getString('token')).toBe('');
});
