/*
 * Checks that both groupings list every entry of `perks` exactly once, comparing sorted icons so
 * that each page may choose its own order.
 */
import { expect, it } from 'vitest';
import { centerSections, perkGroups, perks } from './perks';

it.each([
  ['the purchase page', perkGroups],
  ['the VIP center', centerSections],
])('%s lists each perk of the membership once', (_, groups) => {
  const listed = groups.flatMap((group) => group.perks.map(({ icon }) => icon));
  expect(listed.toSorted()).toEqual(
    Object.values(perks)
      .map(({ icon }) => icon)
      .toSorted(),
  );
});
