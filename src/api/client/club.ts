/*
 * Sends new and changed places and feedback as user actions, and loads and shares places as cached
 * calls. The options of each call decide what happens if no reply arrives.
 */
import type { MessageInitShape } from '@bufbuild/protobuf';
import * as schema from '@/api/schema/gen/club/v1/club_pb';
import { callApi, sendAction } from './callApi';
import { storedPosition } from './deviceFields';

/** The schema calls places "clubs". The rest of the app uses the names below. */
export type { GetClubDetailReply as PlaceDetail } from '@/api/schema/gen/club/v1/club_pb';
export {
  type ClubInfo as PlaceSummary,
  ClubStatus as PlaceStatus,
} from '@/api/schema/gen/search/v1/search_pb';

const club = schema.Club.method;

/** Clubs are places: bars, baths, lodgings and other venues. */
export const ClubClub = {
  // Rejects if no reply arrives, so the caller has to handle the error. A refusal is shown to the
  // user instead.
  applyClub: (place: MessageInitShape<typeof schema.ApplyClubReqSchema>) =>
    sendAction(club.applyClub, place, { unanswered: 'throw without retry' }),
  // After a timeout, the server may already have saved the change, so a repeated request must have
  // the same effect as a single one.
  updateClub: (place: MessageInitShape<typeof schema.UpdateClubReqSchema>) =>
    sendAction(club.updateClub, place, { unanswered: 'retry after timeout' }),
  feedbackClub: (content: string, image?: string) =>
    sendAction(club.feedbackClub, { content, image }, { unanswered: 'retry after timeout' }),
  getClubDetail: (clubId: number, onMissing?: () => void) =>
    callApi(
      club.getClubDetail,
      () => {
        // `cachedReply` never runs this function, so reading the cache needs no position. The
        // cache key contains only the id, so a cached reply may stem from another position.
        const { lng, lat } = storedPosition();
        return { clubId, longitude: lng, latitude: lat };
      },
      { cache: `club_info_${clubId}`, onMissing },
    ),
  shareClub: (clubId: number) => callApi(club.shareClub, { clubId }, { cache: `share_club_${clubId}` }),
};
