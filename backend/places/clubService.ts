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
import { type Club, isOpen } from './clubs';
import { cityAt, distanceKm, isPosition, positionOrUnknown } from './regions';

/** Returns the fields of a submitted form that differ from the place. */
const changedFields = (club: Club, form: Partial<Club>): Partial<Club> =>
  Object.fromEntries(
    Object.entries(form).filter(
      ([name, value]) => JSON.stringify(value) !== JSON.stringify(club[name as keyof Club]),
    ),
  );

/** Owners see their own changes immediately, even before the approval. */
const versionFor = (userId: number, club: Club): Club =>
  club.owner === userId ? { ...club, ...club.changes } : club;

const correctionId = (userId: number, { id }: Club) => `${id} ${userId}`;

export function clubService(backend: Backend): Partial<ServiceImpl<typeof ClubService>> {
  const { clubs, media, reviews } = backend;

  const find = (clubId: number, userId: number): Club => {
    const club = clubs.get(clubId);
    if (!club || !(isOpen(club) || club.owner === userId))
      throw notFound('该地点不存在或已下线', 'This place doesn’t exist or is no longer available');
    return club;
  };

  /** Submits a change to another user's place. The place stays the same until the change is approved. */
  const suggestCorrection = (userId: number, club: Club, changes: Partial<Club>) => {
    const id = correctionId(userId, club);
    clubs.corrections.put(id, { clubId: club.id, by: userId, changes });
    reviews.submit('correction', id);
  };

  /**
   * Submits the owner's changes for review. A place that is already on the map keeps its old version until
   * the changes are approved.
   */
  const submitForm = (club: Club, form: Partial<Club>) => {
    const update = isOpen(club)
      ? { changes: form, status: ClubStatus.UPDATE_AUDITING }
      : { ...form, status: ClubStatus.FIRST_APPLY };
    clubs.all.patch(club.id, update);
    reviews.submit('place', club.id);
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
      const club = clubs.create({
        ...readForm(request),
        owner: userId,
        logo: media.claim(request.logoUrl, userId),
        cover: media.claim(request.coverUrl, userId),
        status: ClubStatus.FIRST_APPLY,
      });
      reviews.submit('place', club.id);
      return {};
    },

    updateClub(request, context) {
      const { userId } = callerOf(context);
      const club = find(request.clubId, userId);
      const visibleVersion = versionFor(userId, club);
      const form = {
        ...readForm(request),
        // The app leaves out pictures that the user didn't change.
        logo: media.claim(request.logoUrl, userId) || visibleVersion.logo,
        cover: media.claim(request.coverUrl, userId) || visibleVersion.cover,
      };
      const changes = changedFields(visibleVersion, form);
      // An unchanged place needs no review if it is already on the map.
      if (isOpen(club) && Object.keys(changes).length === 0) return {};
      if (club.owner === userId) {
        submitForm(club, form);
      } else {
        // The suggestion contains only the changed fields, because the owner may change other fields before
        // the approval.
        suggestCorrection(userId, club, changes);
      }
      return {};
    },

    getClubDetail({ clubId, latitude, longitude }, context) {
      const { userId } = callerOf(context);
      const club = versionFor(userId, find(clubId, userId));
      const here = { lat: latitude, lng: longitude };
      return {
        clubId,
        name: club.name,
        description: club.description,
        contactPhone: club.phone,
        contactWechat: club.wechat,
        contactExtra: club.contacts,
        locationAddress: club.address,
        lat: club.lat,
        lng: club.lng,
        logoUrl: media.urlOf(club.logo, userId),
        coverUrl: media.urlOf(club.cover, userId),
        // Like the owner, a user who has suggested a correction sees that the place is under review.
        status: clubs.corrections.get(correctionId(userId, club)) ? ClubStatus.UPDATE_AUDITING : club.status,
        distance: isPosition(here) ? distanceLabel(distanceKm(here, club)) : '',
        placeCategory: club.category,
      };
    },

    shareClub({ clubId }, context) {
      const { userId, language } = callerOf(context);
      const club = find(clubId, userId);
      // People outside the app must not see texts that aren't approved yet.
      const approved = isOpen(club) ? club : { name: 'Quon', description: '' };
      return {
        subject: approved.name,
        content:
          truncateText(approved.description, 60) ||
          (language === 'zh' ? '在 Quon 上发现的地方' : 'Check out this place on Quon'),
        image: media.urlOf(club.logo, userId, pictureWidths.preview),
        url: sharedPageUrl(media, 'club', club.id),
      };
    },

    feedbackClub({ content, image }, context) {
      backend.reports.add('club', callerOf(context).userId, { content, image });
      return {};
    },
  };
}
