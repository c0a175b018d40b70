import { deviceFields, storedPosition } from './deviceFields';
import { apiEnvironment } from './environment';

/** In ms, for one attempt. */
export const DEADLINE = 10_000;

/** The headers and the deadline of one attempt, read anew for each: a retry must carry the latest token. */
export function buildCallOptions(): { headers: Record<string, string>; timeoutMs: number } {
  const { session, ui, isUsedOnOtherDevice } = apiEnvironment();
  const device = deviceFields();
  const { lng, lat } = storedPosition();
  return {
    headers: {
      ...(session.token && { Authorization: `Bearer ${session.token}` }),
      'X-App-Version': ascii(device.version),
      'X-Guid': ascii(device.guid),
      'X-OS': ascii(device.os),
      'X-OS-Version': ascii(device.osVersion),
      'X-Manufacturer': ascii(device.manufacturer),
      'X-Model': ascii(device.model),
      ...(!isUsedOnOtherDevice && { 'X-Lng': decimalText(lng), 'X-Lat': decimalText(lat) }),
      // Times, places and refusals come as finished texts.
      'X-Language': ui.language,
    },
    timeoutMs: DEADLINE,
  };
}

/** Some phones have a Chinese model name; a header that isn't ASCII would fail every call. */
function ascii(text: string): string {
  return text.replace(/[^ -~]/g, '').trim();
}

/** The gateway expects a decimal point in whole degrees too: "0.0". */
function decimalText(degrees: number): string {
  return Number.isInteger(degrees) ? degrees.toFixed(1) : String(degrees);
}
