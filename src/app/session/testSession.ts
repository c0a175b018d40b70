import { vi } from 'vitest';
import type { MemoryTable } from '@/device/storage/MemoryTable';
import { navigator } from '../navigation/Navigator';

/** For tests: what `startTestApp` needs to start with a signed-in member. */
export const signedIn = {
  preferences: { token: 'token-7', user_status: 4 },
  replies: {
    profile: { userId: 7, imUid: 'quon-7', nickname: '浩然', vipLevel: 1 },
    user_setting: { hiddenOnline: true },
    '7_sns_setting': { StealthMode: true },
    '7_vip_info': { vipLevel: 1 },
  },
};

const load = async () => ({ default: () => null });
let testCount = 0;

/** Call this before each test. Starts fake timers, and opens the root screen. */
export async function startFakeClockAndOpenRoot(): Promise<void> {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance', 'Date'] });
  // API calls are throttled. Advance the clock, so that the calls of the previous test don't delay those of
  // the next one.
  vi.advanceTimersByTime(++testCount * 60_000);
  navigator.pages.register([
    { name: '/login_login_main', load },
    { name: '/', load },
  ]);
  await navigator.replaceAll('/');
}

/** Returns all entries of a table, in the form that `startTestApp` accepts for the next start. */
export async function readTable(table: MemoryTable<string>): Promise<Record<string, unknown>> {
  const entries = [...(await table.readAll())].map(([key, text]) => [key, JSON.parse(text)]);
  return Object.fromEntries(entries);
}
