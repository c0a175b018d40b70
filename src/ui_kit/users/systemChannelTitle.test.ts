/*
 * Checks that channel names match exactly: a trailing space or an object member's name changes
 * nothing.
 */
import { expect, it } from 'vitest';
import { systemChannelTitle } from './systemChannelTitle';

it('leaves the names of people alone, whatever they call themselves', () => {
  for (const name of ['林屿', '服务消息 ', 'constructor', '__proto__', '']) {
    expect(systemChannelTitle(name)).toBe(name);
  }
  expect(systemChannelTitle('服务消息')).not.toBe('');
});
