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
])('validateImTcpAddress returns for "%s": "%s"', (given, address) => {
  expect(validateImTcpAddress(given)).toBe(address);
});

it('splitAddress separates host and port, and rejects addresses without one of them', () => {
  expect(splitAddress('[::1]:5100')).toEqual({ host: '::1', port: 5100 });
  expect(splitAddress('im.test:5100')).toEqual({ host: 'im.test', port: 5100 });
  for (const wrong of [':5100', 'host:', 'host', '', 'host:http']) {
    expect(() => splitAddress(wrong), wrong).toThrow('Invalid TCP address');
  }
});
