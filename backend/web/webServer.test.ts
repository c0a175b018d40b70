/*
 * Checks who may use the control commands, by sending the same harmless POST with different
 * headers and comparing the status.
 */
import { request } from 'node:http';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { TestBackend } from '../testBackend';

let server: TestBackend;
beforeAll(async () => {
  server = await TestBackend.start();
});
afterAll(() => server.end());

describe('the developer commands of the web server', () => {
  /** Sends a request with headers that `fetch` doesn't allow. */
  const statusWith = (headers: Record<string, string>) =>
    new Promise<number | undefined>((resolve, reject) => {
      // The body isn't needed, but `resume` has to drain it so that the response can end.
      request(`${server.web}/control/no-faults`, { method: 'POST', headers }, (response) =>
        resolve(response.resume().statusCode),
      )
        .on('error', reject)
        .end();
    });

  test('can be used from localhost', async () => {
    // Node derives the Host header from the URL, and a missing Origin counts as local.
    expect(await statusWith({})).toBe(200);
  });

  // Each case changes one header: Origin, Host or Via.
  test.each([
    ['a website in the same browser', { origin: 'https://evil.example' }],
    ['a website whose domain resolves to localhost', { host: 'rebound.example' }],
    ['the app, for example through the URL of a picture', { via: '1.1 quon-host' }],
  ])('can’t be used by %s', async (_, headers) => {
    expect(await statusWith(headers)).toBe(403);
  });
});
