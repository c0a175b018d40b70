/*
 * Shows the sheet for sharing a post, with tiles for forwarding, chats and other apps. Its
 * controller holds the state, and the observer redraws the tiles when that changes, for example
 * once the reloaded post can be sent to chats.
 */
import { observer } from 'mobx-react-lite';
import { useClose, usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { AppTiles, ChatTiles, ShareRow, ShareSheet, ShareTile } from '@/share/ShareSheet';
import { showRoundedBottomSheet } from '@/ui_kit/dialogs/showRoundedBottomSheet';
import { PostShare } from './PostShare';

export const openPostShare = (postId: number) => showRoundedBottomSheet(<PostShareSheet postId={postId} />);

const PostShareSheet = observer(function PostShareSheet({ postId }: { postId: number }) {
  // `forward` still works when it is taken off the controller, because `PostShare` binds its
  // methods.
  const { share, canSendToChats, forward } = usePageController((services) => new PostShare(services, postId));
  const close = useClose();
  // The sheet stays open if the user cancels or the forward fails.
  const forwardAndClose = async () => {
    if (await forward()) close();
  };
  return (
    <ShareSheet>
      <ShareRow>
        <ShareTile
          icon="trans"
          label={t('forwardPost')}
          isDimmed={!share.canShareLink}
          onClick={forwardAndClose}
        />
        {canSendToChats && <ChatTiles share={share} />}
      </ShareRow>
      <ShareRow>
        <AppTiles share={share} />
      </ShareRow>
    </ShareSheet>
  );
});
