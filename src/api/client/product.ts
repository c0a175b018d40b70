import * as schema from '@/api/schema/gen/product/v1/product_pb';
import { userKey } from './caching';
import { callApi } from './callApi';
import { apiEnvironment } from './environment';

const product = schema.Product.method;

const offersKey = () => userKey('_new_user_vip_activity');

export const Product = {
  getActivityList: () => callApi(product.getActivityList, {}, { cache: offersKey() }),
  /** After a purchase: what was offered until then mustn't show again before the server has answered. */
  forgetActivityList: () => apiEnvironment().cache.remove(offersKey()),
  getCoin: () => {
    const key = userKey('_spark_balance');
    const onReply = ({ coin }: schema.GetCoinReply) => apiEnvironment().store.setDouble(key, coin);
    return callApi(product.getCoin, {}, { throttle: true, onReply });
  },
  getMemberInfo: () => callApi(product.getMemberInfo, {}, { throttle: true, cache: userKey('_vip_info') }),
  getShadowList: (throwIfUnanswered = false) =>
    callApi(
      product.getShadowList,
      {},
      { cache: userKey('_my_shadow'), unanswered: throwIfUnanswered ? 'throw' : undefined },
    ),
  /** Moves a map pin; 0, 0 takes it off the map. */
  updateShadowLocation: (shadowNumber: number, latitude: number, longitude: number) =>
    callApi(product.updateShadowLocation, { shadowNumber, latitude, longitude }, { unanswered: 'throw' }),
  updateShadowValid: (shadowNumber: number, valid: boolean) =>
    callApi(product.updateShadowValid, { shadowNumber, valid }, { unanswered: 'throw' }),
};
