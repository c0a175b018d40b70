import { fork } from 'node:child_process';
import { expect, test, vi } from 'vitest';
import { drawInWorker } from './drawInWorker';

vi.mock('node:child_process', async (original) => {
  const childProcess = await original<typeof import('node:child_process')>();
  return { ...childProcess, fork: vi.fn(childProcess.fork) };
});

test('map tiles can be drawn again after the process that draws them has ended', {
  // On a slow machine, each process takes a few seconds to start.
  timeout: 60_000,
}, async () => {
  const tile = { style: 'light', z: 5, x: 0, y: 0, language: 'en', pixelRatio: 1 } as const;
  await drawInWorker(tile);
  vi.mocked(fork).mock.results[0]!.value.disconnect();
  await expect(drawInWorker(tile)).rejects.toThrow('has ended');
  await expect(drawInWorker(tile)).resolves.toBeDefined();
});
