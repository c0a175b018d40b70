import { createHash } from 'node:crypto';
import type { HandlerContext } from '@connectrpc/connect';
import { addressKey } from '../gateway/authentication';
import type { Stores } from '../stores';
import type { AttemptSource } from './attemptLimiter';
import type { User } from './users';

export function attemptSourceOf(context: HandlerContext, owner: User | undefined): AttemptSource {
  const deviceHash = deviceHashOf(context);
  const isTrusted = deviceHash !== undefined && owner?.phones?.includes(deviceHash);
  return { address: context.values.get(addressKey), trustedDevice: isTrusted ? deviceHash : undefined };
}

const MAX_TRUSTED_DEVICES = 10;

/**
 * Marks the caller's device as trusted. Call this only after the caller has proved that the account is
 * theirs.
 */
export function trustDevice({ users }: Stores, { id, phones = [] }: User, context: HandlerContext): void {
  const deviceHash = deviceHashOf(context);
  if (deviceHash === undefined || phones.includes(deviceHash)) return;
  users.patch(id, { phones: [...phones, deviceHash].slice(-MAX_TRUSTED_DEVICES) });
}

/** A hash of the device's id. The id itself isn't stored, because it would let others pose as this device. */
function deviceHashOf({ requestHeader }: HandlerContext): string | undefined {
  const guid = requestHeader.get('x-guid');
  return guid ? createHash('sha256').update(guid).digest('base64url') : undefined;
}
