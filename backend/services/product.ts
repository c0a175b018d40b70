/*
 * Tells callers about their own membership: its level, its product and its end as a text.
 */
import type { ServiceImpl } from '@connectrpc/connect';
import type { Product } from '@/api/schema/gen/product/v1/product_pb';
import type { Backend } from '../backend';
import { callerOf } from '../caller';
import { dateText } from '../labels';

export function productService({ memberships }: Backend): Partial<ServiceImpl<typeof Product>> {
  return {
    getMemberInfo(_, context) {
      const membership = memberships.of(callerOf(context).userId);
      // The other fields stay unset here, so clients should check valid before reading them.
      if (!membership) return { valid: false };
      const { level, until, product } = membership;
      return { valid: true, vipLevel: level, expireTime: dateText(until), productIdentity: product };
    },
  };
}
