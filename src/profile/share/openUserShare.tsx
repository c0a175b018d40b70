/*
 * Builds the bottom sheet for sharing a user, as a card in a chat or as a link. One
 * `ShareController` serves all tiles of the first row and gets what is special about users through
 * callbacks: how to make the card, where to fetch the link and when to refuse it. For anyone but
 * the signed-in user, a second row has tiles that act on the person. Most of these close the sheet
 * before they act, but blocking asks for confirmation while the sheet is still open.
 */
import { observer } from 'mobx-react-lite';
import { User } from '@/api/client/user';
import { isUnderReview } from '@/app/addresses';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { useClose, usePageController } from '@/app/navigation/useLayer';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { ShareUserContent } from '@/im/contents';
import { editAlias } from '@/people/alias/editAlias';
import { peopleOf, usePeople } from '@/people/People';
import type { Person } from '@/people/Person';
import { ShareController } from '@/share/ShareController';
import { AnyChatTile, AppTiles, RecentChatTiles, ShareRow, ShareSheet, ShareTile } from '@/share/ShareSheet';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { showRoundedBottomSheet } from '@/ui_kit/dialogs/showRoundedBottomSheet';
import { showToast } from '@/ui_kit/feedback/overlay';
import { setOwnAlbumAccess } from '../album/setOwnAlbumAccess';

export interface UserShareOptions {
  /**
   * Whether this person may see the signed-in user's album. Unless this is undefined, the sheet has a button
   * to grant or revoke access.
   */
  canViewOwnAlbum?: boolean;
}

export const openUserShare = (userId: number, options: UserShareOptions = {}) =>
  showRoundedBottomSheet(<UserShareSheet userId={userId} {...options} />);

const UserShareSheet = observer(function UserShareSheet(props: UserShareOptions & { userId: number }) {
  const { userId } = props;
  const person = usePeople().get(userId);
  const share = usePageController(
    (services) =>
      new ShareController(services, {
        // The person is looked up when the card is made, not when the sheet opens, so the card has
        // what `People` knows at that moment.
        createCard: () => cardOf(peopleOf(services).get(userId)),
        fetchLink: () => User.shareUser(userId),
        // The link shows the avatar to people outside the app, so a moderator must have approved it.
        canShareLink: ({ image }) => !isUnderReview(image),
        explainRefusal(link) {
          // If the link couldn't be loaded, the API client has already shown the error.
          if (link) showToast(t('avatarReviewWait'));
        },
      }),
  );
  // In the sheet for one's own page, only the first row remains: the other tiles chat with, block
  // or report someone else.
  return (
    <ShareSheet>
      <ShareRow>
        <AnyChatTile share={share} label={t('shareToChat')} />
        <AppTiles share={share} />
        <RecentChatTiles share={share} />
      </ShareRow>
      {!person.isSelf && <PersonTiles person={person} {...props} />}
    </ShareSheet>
  );
});

const PersonTiles = observer(function PersonTiles(props: UserShareOptions & { person: Person }) {
  // The tile for the album offers the opposite of the current state. With false it is labelled
  // 'giveAlbumAccess' and passes true to `setOwnAlbumAccess`; with true it is labelled
  // 'endAlbumAccess' and passes false.
  const { person, canViewOwnAlbum } = props;
  const { userId, imUid, isBlocking } = person;
  const services = useServices();
  const people = usePeople();
  const close = useClose();
  // Makes a click handler that closes the sheet before it starts the action, so that a page or
  // dialog opened by the action comes after the sheet. The handler doesn't wait for the action to
  // finish.
  const closeThen = (action: () => unknown) => () => {
    close();
    void action();
  };
  // This doesn't use `closeThen`, because the sheet must stay open if the user cancels the
  // question.
  const toggleBlock = async () => {
    const question = { title: t('blockQuestion', { x: person.nickname }), content: t('blockQuestionHint') };
    // Only blocking needs a confirmation. When `isBlocking` is true, the condition ends before the
    // dialog is shown, and unblocking starts at once.
    if (!isBlocking && !(await showConfirmDialog(question))) return;
    close();
    // `isBlocking` is the value from the render that created this handler. It can't change while
    // the dialog is open, so the action is the one that the tile's label announced.
    await (isBlocking ? people.unblock(userId) : people.block(userId));
  };
  return (
    <ShareRow>
      <ShareTile
        icon="chat"
        label={t('chatWithHim')}
        onClick={closeThen(() => openNamedRoute('/convo_convo_person', { channelID: imUid }))}
      />
      {canViewOwnAlbum !== undefined && (
        <ShareTile
          icon="album"
          label={t(canViewOwnAlbum ? 'endAlbumAccess' : 'giveAlbumAccess')}
          onClick={closeThen(() => setOwnAlbumAccess(services, userId, !canViewOwnAlbum))}
        />
      )}
      <ShareTile icon="block" label={t(isBlocking ? 'unblock' : 'block')} onClick={toggleBlock} />
      <ShareTile
        icon="report"
        label={t('report')}
        onClick={closeThen(() => openNamedRoute('/user_user_report', { userId, isBlocked: isBlocking }))}
      />
      <ShareTile icon="mark" label={t('alias')} onClick={closeThen(() => editAlias(userId))} />
    </ShareRow>
  );
});

/**
 * The card calls the user's id `id` and holds `isVerified` as a number, so true becomes 1 and
 * false becomes 0. Both come after the spread, because they must replace what it copies.
 */
const cardOf = (person: Person) =>
  ShareUserContent.create({ ...person, id: person.userId, isVerified: Number(person.isVerified) });
