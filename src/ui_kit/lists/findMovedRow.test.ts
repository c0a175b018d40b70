import { createElement } from 'react';
import { expect, test } from 'vitest';
import { findMovedRow } from './findMovedRow';

const list = (letters: string) => ({
  rows: [...letters],
  children: (letter: string) => createElement('li', { key: letter }),
});
const visibleRows = [
  { index: 1, above: 5 },
  { index: 2, above: -15 },
];

test('rows that are added above push the topmost visible row down', () => {
  expect(findMovedRow(list('abcd'), list('xyabcd'), visibleRows)).toEqual({
    index: 3,
    above: 5,
    isPushedDown: true,
  });
});

test('a removed row above moves the topmost visible row up', () => {
  expect(findMovedRow(list('abcd'), list('bcd'), visibleRows)).toEqual({
    index: 0,
    above: 5,
    isPushedDown: false,
  });
});

test('if the topmost visible row is removed, the next one is found', () => {
  expect(findMovedRow(list('abcd'), list('acd'), visibleRows)).toEqual({
    index: 1,
    above: -15,
    isPushedDown: false,
  });
});

test('a change below the topmost visible row moves nothing', () => {
  expect(findMovedRow(list('abcd'), list('abxcd'), visibleRows)).toBeUndefined();
});

test('if no visible row is left, nothing is found', () => {
  expect(findMovedRow(list('abcd'), list('ad'), visibleRows)).toBeUndefined();
});
