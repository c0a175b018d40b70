/*
 * Checks which row a list should hold in place after an update. Lists are written as strings in
 * which each letter is both a row and its key, so a test shows the rows before and after at a
 * glance.
 */
import { createElement } from 'react';
import { expect, test } from 'vitest';
import { findMovedRow } from './findMovedRow';

const list = (letters: string) => ({
  rows: [...letters],
  children: (letter: string) => createElement('li', { key: letter }),
});
/**
 * In 'abcd', these are b, whose top is 5 pixels above the viewport's top, and c, 15 pixels below
 * it.
 */
const visibleRows = [
  { index: 1, above: 5 },
  { index: 2, above: -15 },
];

test('findMovedRow returns the new index of the topmost visible row if rows are added above it', () => {
  // Two rows are added and b moves from 1 to 3, exactly 2 further, so `isPushedDown` is true.
  expect(findMovedRow(list('abcd'), list('xyabcd'), visibleRows)).toEqual({
    index: 3,
    above: 5,
    isPushedDown: true,
  });
});

test('findMovedRow returns the new index of the topmost visible row if a row above is removed', () => {
  expect(findMovedRow(list('abcd'), list('bcd'), visibleRows)).toEqual({
    index: 0,
    above: 5,
    isPushedDown: false,
  });
});

test('findMovedRow returns the next visible row if the topmost one is removed', () => {
  expect(findMovedRow(list('abcd'), list('acd'), visibleRows)).toEqual({
    index: 1,
    above: -15,
    isPushedDown: false,
  });
});

test('findMovedRow returns undefined if rows change only below the topmost visible one', () => {
  // The key at index 1 is still b, which ends the search early.
  expect(findMovedRow(list('abcd'), list('abxcd'), visibleRows)).toBeUndefined();
});

test('findMovedRow returns undefined if all visible rows are removed', () => {
  expect(findMovedRow(list('abcd'), list('ad'), visibleRows)).toBeUndefined();
});
