/*
 * Checks both address functions against tables of examples: validateImTcpAddress returns '' for
 * other protocols, whereas splitAddress throws if host or port is missing.
 */
import { expect, it } from 'vitest';
import { splitAddress, validateImTcpAddress } from './address';

it.each([
  [' im.test:5100 ', 'im.test:5100'],
  ['tcp://im.test:5100', 'im.test:5100'],
  ['TCP://10.0.0.1:5100/', '10.0.0.1:5100'],
  ['tcp://[::1]:5100', '[::1]:5100'],
  ['tcp://im.test', 'im.test'],
  ['ws://im.test:5100', ''],
  ['https://im.test', ''],
  ['://', ''],
  ['', ''],
])('validateImTcpAddress("%s") returns "%s"', (given, address) => {
  expect(validateImTcpAddress(given)).toBe(address);
});

// The brackets only separate an IPv6 host from the port, so `host` comes without them.
it.each([
  ['im.test:5100', { host: 'im.test', port: 5100 }],
  ['[::1]:5100', { host: '::1', port: 5100 }],
])('splitAddress separates host and port of "%s"', (address, expected) => {
  expect(splitAddress(address)).toEqual(expected);
});

it.each([':5100', 'host:', 'host', '', 'host:http'])('splitAddress rejects "%s"', (address) => {
  expect(() => splitAddress(address)).toThrow('Invalid TCP address');
});
