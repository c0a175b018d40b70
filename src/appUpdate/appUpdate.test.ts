/*
 * Tests the rule that decides whether an update is offered, given the server's reply and the
 * version that the user last declined. It calls only `shouldOfferUpdate`, so it needs no store,
 * request or dialog.
 */
import { create } from '@bufbuild/protobuf';
import { describe, expect, it } from 'vitest';
import { CheckAppVersionReplySchema } from '@/api/schema/gen/system/v1/system_pb';
import { shouldOfferUpdate } from './appUpdate';

const latest = { version: '3.1.0' };
/**
 * Flags that are left out are false, and a missing `latest` stays undefined.
 */
const reply = (fields: { isOutdated?: boolean; isForce?: boolean; latest?: typeof latest }) =>
  create(CheckAppVersionReplySchema, fields);

describe('an update is offered', () => {
  it.each([
    ['if the app is outdated', reply({ isOutdated: true, latest }), ''],
    ['if the user has declined an older version', reply({ isOutdated: true, latest }), '3.0.0'],
    ['if it is required', reply({ isForce: true, latest }), ''],
    ['if it is required, although the user has declined it', reply({ isForce: true, latest }), '3.1.0'],
  ])('%s', (_, versionCheck, declinedVersion) => {
    expect(shouldOfferUpdate(versionCheck, declinedVersion)).toBe(true);
  });
});

describe('no update is offered', () => {
  // The last case shows that even a forced update needs a version: an empty one rules out the
  // offer whatever the flags say.
  it.each([
    ['if the app is up to date', reply({ latest }), ''],
    ['if the user has declined this version', reply({ isOutdated: true, latest }), '3.1.0'],
    ['if the server names no version', reply({ isForce: true }), ''],
  ])('%s', (_, versionCheck, declinedVersion) => {
    expect(shouldOfferUpdate(versionCheck, declinedVersion)).toBe(false);
  });
});
