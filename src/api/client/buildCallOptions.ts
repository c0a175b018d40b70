import { deviceFields, storedPosition } from './deviceFields';
import { apiEnvironment } from './environment';

/** The timeout of a single attempt. */
export const DEADLINE_MS = 10_000;

/**
 * Returns the headers and the timeout of one attempt. Call this function before each retry, because the
 * session's token may have changed.
 */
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
      // The server writes times, place names and error messages in this language.
      'X-Language': ui.language,
    },
    timeoutMs: DEADLINE_MS,
  };
}

/** Removes characters that headers can't contain. Some phones have a Chinese model name. */
function ascii(text: string): string {
  return text.replace(/[^ -~]/g, '').trim();
}

/** The gateway expects a decimal point even in integers: "0.0". */
function decimalText(degrees: number): string {
  return Number.isInteger(degrees) ? degrees.toFixed(1) : String(degrees);
}
