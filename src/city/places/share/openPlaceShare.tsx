/*
 * Shows a bottom sheet with three rows of tiles: chats, other apps, and actions on the place
 * itself. `ShareController` gets callbacks for the card, the link and the check that permits link
 * sharing, and the share tiles work through it. The edit tile closes the sheet with the result
 * 'edited', which `openPlaceShare` turns into true. Closing it in another way, as the report tile
 * does, gives false.
 */
import { observer } from 'mobx-react-lite';
import { ClubClub, type PlaceDetail, PlaceStatus } from '@/api/client/club';
import { isUnderReview } from '@/app/addresses';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { useClose, usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { ShareClubContent } from '@/im/contents';
import { ShareController } from '@/share/ShareController';
import { AppTiles, ChatTiles, ShareRow, ShareSheet, ShareTile } from '@/share/ShareSheet';
import { showRoundedBottomSheet } from '@/ui_kit/dialogs/showRoundedBottomSheet';
import { showTipDialog } from '@/ui_kit/dialogs/showTipDialog';
import { showToast } from '@/ui_kit/feedback/overlay';

interface PlaceProps {
  placeId: number;
  place: PlaceDetail;
}

/**
 * Opens the sheet that shares, reports or edits a place. Resolves to true if the user has edited the place.
 */
export const openPlaceShare = async (placeId: number, place: PlaceDetail): Promise<boolean> =>
  (await showRoundedBottomSheet<'edited'>(<PlaceShareSheet placeId={placeId} place={place} />)) === 'edited';

const PlaceShareSheet = observer(function PlaceShareSheet({ placeId, place }: PlaceProps) {
  const share = usePageController(
    (services) =>
      new ShareController(services, {
        // The card and the link are passed as functions, so nothing is built or requested until
        // the controller calls them.
        createCard: () => createPlaceCard(placeId, place),
        fetchLink: () => ClubClub.shareClub(placeId),
        // An image that is still under review blocks link sharing. In the sheet below, this
        // disables the row of chat tiles, but the row of app tiles gets no such flag.
        canShareLink: ({ image }) => !isUnderReview(image),
      }),
  );
  return (
    <ShareSheet>
      <ShareRow isDisabled={!share.canShareLink}>
        <ChatTiles share={share} />
      </ShareRow>
      <ShareRow>
        <AppTiles share={share} />
      </ShareRow>
      <PlaceTiles placeId={placeId} place={place} />
    </ShareSheet>
  );
});

const PlaceTiles = observer(function PlaceTiles({ placeId, place }: PlaceProps) {
  // The type must match the one given to `showRoundedBottomSheet`, because this value is what
  // `openPlaceShare` compares.
  const close = useClose<'edited'>();
  const report = () => {
    // The sheet closes without a result before the report page opens, so the opener sees false.
    close();
    void openNamedRoute('/nearby_club_feedback', { clubId: placeId, clubName: place.name });
  };
  const edit = async () => {
    // The edit tile is dimmed for these places, but its tap handler stays attached, so a tap ends
    // here with an explanation instead of opening the form.
    if (place.status !== PlaceStatus.NORMAL) return explainStatus(place.status);
    const result = await openNamedRoute('/nearby_club_update', { clubInfo: place });
    // The sheet stays open under the edit page. If that page returns nothing or reports no edit,
    // the sheet remains, and the user can still share.
    if (result?.edit) close('edited');
  };
  return (
    <ShareRow>
      <ShareTile
        icon="edit"
        label={t('updatePlace')}
        isDimmed={place.status !== PlaceStatus.NORMAL}
        onClick={edit}
      />
      <ShareTile icon="feedback" label={t('reportPlace')} onClick={report} />
    </ShareRow>
  );
});

/** Tells the user why a place can't be edited now. */
function explainStatus(status: PlaceStatus): void {
  // `NORMAL` doesn't get here, because `edit` checks it first. A status without a branch of its
  // own falls through to the toast.
  if (status === PlaceStatus.UPDATE_AUDITING) void showTipDialog(t('placeUpdateInReview'));
  else if (status === PlaceStatus.OFFLINE)
    void showTipDialog(t('placeClosedHint'), { title: t('placeClosed') });
  else showToast(t('placeStatusUnknown'));
}

/**
 * The card has its own field names: `logoUrl` becomes `logo`, and `locationAddress` becomes
 * `address`.
 */
const createPlaceCard = (id: number, { logoUrl, name, locationAddress }: PlaceDetail) =>
  ShareClubContent.create({ id, logo: logoUrl, name, address: locationAddress });
