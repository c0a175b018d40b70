import type { ServiceImpl } from '@connectrpc/connect';
import type { Online } from '@/api/schema/gen/track/v1/track_pb';
import type { Backend } from '../backend';
import { callerOf } from '../gateway/authentication';
import { cityAt } from '../places/regions';

/** Stores when and where users are online, and their push tokens. Also finds the region of a position. */
export function onlineService({ users, store, now }: Backend): Partial<ServiceImpl<typeof Online>> {
  const pushTokens = store.collection<{ token: string; os: string; manufacturer: string }>('pushTokens');

  const saveData: ServiceImpl<typeof Online>['saveData'] = (request, context) => {
    users.setPresence(callerOf(context).userId, now(), request);
    return { ok: true };
  };

  return {
    saveData,
    saveDataWithProvinceCode: saveData,

    reportPushToken({ token, os, manufacturer }, context) {
      pushTokens.put(callerOf(context).userId, { token, os, manufacturer });
      return {};
    },

    getAdminCodeByGeo({ lat, lng }) {
      const city = cityAt(lat, lng);
      return { adminCode: city?.adminCode, name: city?.region };
    },

    getCityByGeo({ lat, lng }) {
      const city = cityAt(lat, lng);
      return { cityName: city?.name, districtCode: city?.code };
    },
  };
}
