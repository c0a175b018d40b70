import * as schema from '@/api/schema/gen/product/v1/product_pb';
import { userKey } from './caching';
import { callApi, sendAction } from './callApi';
import { apiEnvironment } from './environment';
import type { Unanswered } from './sendRequest';

const product = schema.Product.method;

const offersKey = () => userKey('_new_user_vip_activity');

export const Product = {
  getActivityList: () => callApi(product.getActivityList, {}, { cache: offersKey() }),
  /** Call this after a purchase, so that the old offers don't appear again before the server answers. */
  removeCachedActivityList: () => apiEnvironment().cache.remove(offersKey()),
  getCoin: () => {
    const key = userKey('_spark_balance');
    const onReply = ({ coin }: schema.GetCoinReply) => apiEnvironment().store.setDouble(key, coin);
    return callApi(product.getCoin, {}, { throttle: true, onReply });
  },
  getMemberInfo: () => callApi(product.getMemberInfo, {}, { throttle: true, cache: userKey('_vip_info') }),
  getShadowList: (options: { unanswered?: Unanswered } = {}) =>
    callApi(product.getShadowList, {}, { cache: userKey('_my_shadow'), ...options }),
  /** Moves a pin (an extra position of the user on the map). The position 0, 0 removes it. */
  updateShadowLocation: (shadowNumber: number, latitude: number, longitude: number) =>
    sendAction(product.updateShadowLocation, { shadowNumber, latitude, longitude }, { unanswered: 'throw' }),
  updateShadowValid: (shadowNumber: number, valid: boolean) =>
    sendAction(product.updateShadowValid, { shadowNumber, valid }, { unanswered: 'throw' }),
};
