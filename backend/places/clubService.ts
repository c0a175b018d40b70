import type { ServiceImpl } from '@connectrpc/connect';
import type { ApplyClubReq, Club as ClubService, UpdateClubReq } from '@/api/schema/gen/club/v1/club_pb';
import { ClubStatus } from '@/api/schema/gen/search/v1/search_pb';
import { truncateText } from '@/ui_kit/text/truncateText';
import type { Backend } from '../backend';
import { cleanName, distanceLabel } from '../formatting';
import { callerOf } from '../gateway/authentication';
import { invalidArgument, notFound } from '../gateway/errors';
import { pictureWidths } from '../media/media';
import { sharedPageUrl } from '../web/sharedPages';
import { isOpen, type Place } from './places';
import { cityAt, distanceKm, isPosition, positionOrUnknown } from './regions';

/**
 * Returns the fields of a submitted form that differ from the place. A change under review contains only
 * these, because a change to other fields may be approved in the meantime.
 */
const changedFields = (place: Place, form: Partial<Place>): Partial<Place> =>
  Object.fromEntries(
    Object.entries(form).filter(
      ([name, value]) => JSON.stringify(value) !== JSON.stringify(place[name as keyof Place]),
    ),
  );

/** Owners see their own changes immediately, even before the approval. */
const versionFor = (userId: number, place: Place): Place =>
  place.owner === userId ? { ...place, ...place.changes } : place;

const correctionId = (userId: number, { id }: Place) => `${id} ${userId}`;

/** The service for places. The API calls a place a club. */
export function clubService(backend: Backend): Partial<ServiceImpl<typeof ClubService>> {
  const { places, media, reviews } = backend;

  const findPlace = (id: number, userId: number): Place => {
    const place = places.get(id);
    if (!place || !(isOpen(place) || place.owner === userId))
      throw notFound('该地点不存在或已下线', 'This place doesn’t exist or is no longer available');
    return place;
  };

  /** Submits a change to another user's place. */
  const suggestCorrection = (userId: number, place: Place, changes: Partial<Place>) => {
    const id = correctionId(userId, place);
    places.corrections.put(id, { clubId: place.id, by: userId, changes });
    reviews.submit('correction', id);
  };

  /**
   * Submits the owner's new version for review. A place that is already on the map keeps its old version until
   * the approval.
   */
  const submitNewVersion = (place: Place, form: Partial<Place>) => {
    const update = isOpen(place)
      ? { changes: changedFields(place, form), status: ClubStatus.UPDATE_AUDITING }
      : { ...form, status: ClubStatus.FIRST_APPLY };
    places.all.patch(place.id, update);
    reviews.submit('place', place.id);
  };

  const readForm = (request: ApplyClubReq | UpdateClubReq) => {
    // Notices insert the name into their markup, where an angle bracket would start a link.
    const name = cleanName(request.name.replace(/[<>]/g, ''));
    if (!name || !request.placeCategory)
      throw invalidArgument('请填写名称和类型', 'Enter a name and choose a type');
    return {
      name,
      description: request.description,
      phone: request.contactPhone,
      wechat: request.contactWechat,
      contacts: request.contactExtra.map(({ type, id }) => ({ type, id })),
      address: request.locationAddress,
      ...positionOrUnknown(request),
      adminCode: cityAt(request.lat, request.lng)?.adminCode ?? '',
      category: request.placeCategory,
    };
  };

  return {
    applyClub(request, context) {
      const { userId } = callerOf(context);
      const place = places.create({
        ...readForm(request),
        owner: userId,
        logo: media.claim(request.logoUrl, userId),
        cover: media.claim(request.coverUrl, userId),
        status: ClubStatus.FIRST_APPLY,
      });
      // If the app repeats a request, the place may already be approved.
      if (place.status === ClubStatus.FIRST_APPLY) reviews.submit('place', place.id);
      return {};
    },

    updateClub(request, context) {
      const { userId } = callerOf(context);
      const place = findPlace(request.clubId, userId);
      const visibleVersion = versionFor(userId, place);
      const form = {
        ...readForm(request),
        // The app leaves out pictures that the user didn't change.
        logo: media.claim(request.logoUrl, userId) || visibleVersion.logo,
        cover: media.claim(request.coverUrl, userId) || visibleVersion.cover,
      };
      const changes = changedFields(visibleVersion, form);
      // An unchanged place needs no review if it is already on the map.
      if (isOpen(place) && Object.keys(changes).length === 0) return {};
      if (place.owner === userId) submitNewVersion(place, form);
      else suggestCorrection(userId, place, changes);
      return {};
    },

    getClubDetail({ clubId, latitude, longitude }, context) {
      const { userId } = callerOf(context);
      const place = versionFor(userId, findPlace(clubId, userId));
      const here = { lat: latitude, lng: longitude };
      return {
        clubId,
        name: place.name,
        description: place.description,
        contactPhone: place.phone,
        contactWechat: place.wechat,
        contactExtra: place.contacts,
        locationAddress: place.address,
        lat: place.lat,
        lng: place.lng,
        logoUrl: media.urlOf(place.logo, userId),
        coverUrl: media.urlOf(place.cover, userId),
        // Like the owner, a user who has suggested a correction sees that the place is under review.
        status: places.corrections.get(correctionId(userId, place))
          ? ClubStatus.UPDATE_AUDITING
          : place.status,
        distance: isPosition(here) ? distanceLabel(distanceKm(here, place)) : '',
        placeCategory: place.category,
      };
    },

    shareClub({ clubId }, context) {
      const { userId, language } = callerOf(context);
      const place = findPlace(clubId, userId);
      // People outside the app must not see texts that aren't approved yet.
      const approved = isOpen(place) ? place : { name: 'Quon', description: '' };
      return {
        subject: approved.name,
        content:
          truncateText(approved.description, 60) ||
          (language === 'zh' ? '在 Quon 上发现的地方' : 'Check out this place on Quon'),
        // If the logo is still under review, the app recognizes this by the URL, and doesn't share the link.
        image: media.urlOf(place.logo, userId, pictureWidths.preview),
        url: sharedPageUrl(media, 'club', place.id),
      };
    },

    feedbackClub({ content, image }, context) {
      backend.reports.add('club', callerOf(context).userId, { content, image });
      return {};
    },
  };
}
