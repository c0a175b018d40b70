import { fromJson } from '@bufbuild/protobuf';
import { type Area, GetAreaListReplySchema } from '@/api/schema/gen/system/v1/system_pb';

/**
 * The countries of the world with their provinces and cities, a tree of the caller's own. The table is as
 * large as a screen's worth of code: it comes when a page first needs it.
 */
export async function loadWorldRegions(): Promise<Area[]> {
  const { default: table } = await import('./worldRegions.json');
  return fromJson(GetAreaListReplySchema, table).areas;
}
