import { type GetCityByGeoReply, Online } from '@/api/schema/gen/track/v1/track_pb';
import { callApi } from './callApi';
import { deviceFields, storedPosition } from './deviceFields';
import { apiEnvironment } from './environment';

const online = Online.method;

export const TrackOnline = {
  saveData: () => callApi(online.saveData, presence, { sendIf: !apiEnvironment().isUsedOnOtherDevice }),
  saveDataWithProvinceCode: () =>
    callApi(online.saveDataWithProvinceCode, presence, { sendIf: !apiEnvironment().isUsedOnOtherDevice }),
  reportPushToken: (token: string) =>
    callApi(online.reportPushToken, () => {
      const { os, manufacturer } = deviceFields();
      return { token, os, manufacturer };
    }),
  /** Returns the region of a position. The default is the last known position. */
  getAdminCodeByGeo: (latitude = storedPosition().lat, longitude = storedPosition().lng) =>
    callApi(
      online.getAdminCodeByGeo,
      { lng: longitude, lat: latitude },
      { cache: 'my_area', cacheIf: ({ adminCode }) => adminCode !== '' },
    ),
  getCityByGeo: (latitude: number, longitude: number) =>
    callApi(online.getCityByGeo, { lng: longitude, lat: latitude }, { onReply: storeCity }),
};

function storeCity({ cityName }: GetCityByGeoReply): void {
  if (cityName) apiEnvironment().store.setString('location_city', cityName);
}

function presence() {
  return { ...deviceFields(), ...storedPosition() };
}
