import { expect, it } from 'vitest';
import { readSettings } from './settings';

it('uses TLS for servers on other machines unless the address says otherwise', () => {
  const gateway = (text: string) => readSettings({ QUON_GATEWAY: text }).gateway;
  expect(gateway('127.0.0.1:9090')).toEqual({ host: '127.0.0.1', port: 9090, tls: false });
  expect(gateway('[::1]:9090')).toEqual({ host: '::1', port: 9090, tls: false });
  expect(gateway('gateway.quon.test:9090')).toMatchObject({ tls: true });
  expect(gateway('tcp://10.0.0.5:9090')).toMatchObject({ host: '10.0.0.5', tls: false });
});

it.each([
  [{ QUON_GATEWAY: 'gateway' }, 'QUON_GATEWAY must be HOST:PORT, not "gateway"'],
  [{ QUON_IM: 'http://im:5100' }, 'QUON_IM must be HOST:PORT'],
  [{ QUON_PORT: '80800' }, 'QUON_PORT needs a port up to 65535, not "80800"'],
  [{ QUON_PORT: 'http' }, 'QUON_PORT needs a port'],
])('rejects %o with a clear message', (environment, message) => {
  expect(() => readSettings(environment)).toThrow(message);
});
