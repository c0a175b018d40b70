import type { JsonObject, JsonValue } from '@bufbuild/protobuf';
import { serverNow } from '@/device/serverClock';
import { parseAgeMs } from '../serverTimeLabels';
import { relativeTimeText } from '../timeLabels';

/** Fields in which the server returns relative times, such as "3 min ago", in the user's language. */
const relativeTimeFields = ['releaseTime', 'lastVisitTime', 'time'];

/** Updates the relative times of a cached reply: "just now" from yesterday becomes "1 day ago". */
export function refreshRelativeTimes({ keptAt, ...reply }: JsonObject): JsonObject {
  return typeof keptAt === 'number' ? (addAge(reply, Date.now() - keptAt) as JsonObject) : reply;
}

function addAge(json: JsonValue, addedMs: number): JsonValue {
  if (Array.isArray(json)) return json.map((item) => addAge(item, addedMs));
  if (typeof json !== 'object' || json === null) return json;
  const fields = Object.entries(json).map(([field, value]) => {
    const age = relativeTimeFields.includes(field) ? parseAgeMs(String(value)) : undefined;
    return [
      field,
      age === undefined ? addAge(value, addedMs) : relativeTimeText(serverNow() - age - addedMs),
    ];
  });
  return Object.fromEntries(fields);
}
