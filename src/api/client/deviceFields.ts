import { apiEnvironment } from './environment';

/** Information about the phone for the server. Missing values are empty strings. */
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

/**
 * The last known position, or 0/0 if there is none. The misspelled key can't be corrected, because phones
 * have already stored values under it.
 */
export function storedPosition() {
  const { store } = apiEnvironment();
  return { lng: store.getDouble('location_longtitude'), lat: store.getDouble('location_latitude') };
}
