import type { JsonObject, JsonValue } from '@bufbuild/protobuf';
import { serverNow } from '@/device/serverClock';
import { parseAgeMs, relativeTimeText } from '../timeLabels';

/** In them the server says how long ago something was, in the language of then. */
const ages = ['releaseTime', 'lastVisitTime', 'time'];

/** An answer that the phone has kept, as it would read now: what was "Just Now" yesterday isn't any more. */
export function refreshRelativeTimes({ keptAt, ...reply }: JsonObject): JsonObject {
  return typeof keptAt === 'number' ? (older(reply, Date.now() - keptAt) as JsonObject) : reply;
}

function older(json: JsonValue, by: number): JsonValue {
  if (Array.isArray(json)) return json.map((item) => older(item, by));
  if (typeof json !== 'object' || json === null) return json;
  const fields = Object.entries(json).map(([field, value]) => {
    const age = ages.includes(field) ? parseAgeMs(String(value)) : undefined;
    return [field, age === undefined ? older(value, by) : relativeTimeText(serverNow() - age - by)];
  });
  return Object.fromEntries(fields);
}
