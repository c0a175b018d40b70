/*
 * Checks how readSettings turns environment variables into addresses and ports, and the errors it
 * throws for malformed ones.
 */
import { expect, it } from 'vitest';
import { readSettings } from './settings';

it.each([
  ['without TLS', '127.0.0.1:9090', { host: '127.0.0.1', port: 9090, tls: false }],
  ['without TLS', '[::1]:9090', { host: '::1', port: 9090, tls: false }],
  ['with TLS', 'gateway.quon.test:9090', { host: 'gateway.quon.test', port: 9090, tls: true }],
  ['without TLS', 'tcp://10.0.0.5:9090', { host: '10.0.0.5', port: 9090, tls: false }],
  ['with TLS', 'tls://127.0.0.1:9090', { host: '127.0.0.1', port: 9090, tls: true }],
])('the host connects %s to the gateway %s', (_, address, expected) => {
  expect(readSettings({ QUON_GATEWAY: address }).gateway).toEqual(expected);
});

it.each([
  [{ QUON_GATEWAY: 'gateway' }, 'QUON_GATEWAY must be HOST:PORT, not "gateway"'],
  [{ QUON_IM: 'http://im:5100' }, 'QUON_IM must be HOST:PORT'],
  [{ QUON_PORT: '80800' }, 'QUON_PORT needs a port up to 65535, not "80800"'],
  [{ QUON_PORT: 'http' }, 'QUON_PORT needs a port'],
])('an error explains what is wrong with the settings %o', (environment, message) => {
  // `toThrow` searches for the text within the message, so a row may give just the beginning.
  expect(() => readSettings(environment)).toThrow(message);
});
