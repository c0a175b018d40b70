import { apiEnvironment } from './environment';

/** The phone as the back end knows it; what was never stored is empty text. */
export function deviceFields() {
  const { device, store } = apiEnvironment();
  return {
    guid: store.getString('device_guid'),
    version: device.appVersion,
    os: store.getString('device_os'),
    osVersion: store.getString('device_os_version'),
    manufacturer: store.getString('device_manufacturer'),
    model: store.getString('device_model'),
  };
}

/** The last known position, 0/0 before the first fix. The longitude's key is spelled so on every phone. */
export function storedPosition() {
  const { store } = apiEnvironment();
  return { lng: store.getDouble('location_longtitude'), lat: store.getDouble('location_latitude') };
}
