import * as http from 'node:http';
import { expect, it } from 'vitest';
import { startHost } from './hostForTests';

const statusOf = (host: string, path: string, headers: http.OutgoingHttpHeaders) =>
  new Promise((resolve, reject) => {
    http
      .get(`http://${host}${path}`, { headers }, (response) => resolve(response.resume().statusCode))
      .on('error', reject);
  });

it('serves the app and no other page of the same browser', async () => {
  const host = await startHost({});
  const port = host.split(':')[1];
  const local = `localhost:${port}`;
  const second = `phone2.localhost:${port}`;
  const cases: [name: string, headers: http.OutgoingHttpHeaders, status: number][] = [
    ['the app', { host: local, origin: `http://${local}`, 'sec-fetch-site': 'same-origin' }, 200],
    ['the app by its number', { host }, 200],
    ['a second phone', { host: second, origin: `http://${second}` }, 200],
    ['a link to the app', { host: local, 'sec-fetch-site': 'cross-site', 'sec-fetch-mode': 'navigate' }, 200],
    ['another page', { host: local, origin: 'https://evil.test' }, 403],
    ['a sandboxed frame', { host: local, origin: 'null' }, 403],
    ['the other phone', { host: local, origin: `http://${second}` }, 403],
    [
      "another page's picture",
      { host: local, 'sec-fetch-site': 'cross-site', 'sec-fetch-mode': 'no-cors' },
      403,
    ],
    ['a name that leads here', { host: `evil.test:${port}` }, 403],
    ['a name that looks alike', { host: `evillocalhost:${port}` }, 403],
    ['another port', { host: 'localhost:1' }, 403],
  ];
  const found = await Promise.all(
    cases.map(async ([name, headers]) => [name, headers, await statusOf(host, '/', headers)]),
  );
  expect(found).toEqual(cases);
  expect(await statusOf(host, '//', { host: local })).toBe(200);
});
