import { fromJson } from '@bufbuild/protobuf';
import { type Area, GetAreaListReplySchema } from '@/api/schema/gen/system/v1/system_pb';

/**
 * Loads all countries with their provinces and cities. The table is large, so it is loaded on demand. Each
 * call returns a new tree, which the caller may change.
 */
export async function loadCountries(): Promise<Area[]> {
  const { default: table } = await import('./worldRegions.json');
  return fromJson(GetAreaListReplySchema, table).areas;
}
