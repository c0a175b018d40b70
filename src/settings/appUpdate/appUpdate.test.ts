/*
 * Checks the rule for offering an update as a table of version replies, declined versions and
 * expected decisions, without a server or dialog.
 */
import { create } from '@bufbuild/protobuf';
import { expect, it } from 'vitest';
import { CheckAppVersionReplySchema } from '@/api/schema/gen/system/v1/system_pb';
import { shouldOfferUpdate } from './appUpdate';

// Declining 3.1.0 silences only an optional update to 3.1.0, not a forced one. Without a latest
// version nothing is offered, even if the update is forced.
it.each([
  [{ isOutdated: true, latest: { version: '3.1.0' } }, '', true],
  [{ isForce: true, latest: { version: '3.1.0' } }, '3.0.0', true],
  [{ isOutdated: true, latest: { version: '3.1.0' } }, '3.1.0', false],
  [{ isOutdated: true, isForce: true, latest: { version: '3.1.0' } }, '3.1.0', true],
  [{ latest: { version: '3.1.0' } }, '', false],
  [{ isForce: true }, '', false],
])(
  'decides for the version check %j, after the user declined "%s", whether to offer an update: %s',
  (reply, declined, isOffered) => {
    expect(shouldOfferUpdate(create(CheckAppVersionReplySchema, reply), declined)).toBe(isOffered);
  },
);
