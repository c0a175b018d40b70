/*
 * Describes how a filled-in place is sent to the server and what follows. The JSON goes out as an
 * `ApplyClubReq`; success removes the draft from the cache, while giving up only shows a toast.
 */
import { create, type JsonObject } from '@bufbuild/protobuf';
import { ClubClub } from '@/api/client/club';
import { mergeProto3Json } from '@/api/client/protoJson';
import { ApplyClubReqSchema } from '@/api/schema/gen/club/v1/club_pb';
import type { Services } from '@/app/services';
import type { SubmissionKind } from '@/app/sync/SubmissionKind';
import { t } from '@/app/texts/texts';
import { showToast } from '@/ui_kit/feedback/overlay';

export const placeDraftKey = ({ currentUser }: Pick<Services, 'currentUser'>) =>
  currentUser.unsentKey('place_draft');

export const placeSubmission: SubmissionKind<JsonObject, true> = {
  name: 'place',
  // Merges the JSON into an empty message; a falsy result is passed on as undefined.
  send: async (_, place) =>
    (await ClubClub.applyClub(mergeProto3Json(ApplyClubReqSchema, create(ApplyClubReqSchema), place))) ||
    undefined,
  // Places under review can't be fetched, so a place may be sent twice. The server recognizes duplicates.
  findExisting: async () => undefined,
  onSuccess: (services) => services.cache.remove(placeDraftKey(services)),
  // Doesn't touch the cached draft, unlike `onSuccess`.
  onAbandoned: () => showToast(t('placeUnsent')),
};
