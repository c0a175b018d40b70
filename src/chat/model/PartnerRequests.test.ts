/*
 * Checks how answers to a partner's album and photo-swap requests behave when something gets in
 * the way: a profile that isn't loaded, a photo that isn't sent, an offer that is withdrawn. The
 * tests set this up with mocked requests, a missing network or a recalled message, then use
 * `chat.requests` and look at its answer, the chat, the toast or the server's permission list.
 */
import { create } from '@bufbuild/protobuf';
import { Code, ConnectError, type Interceptor } from '@connectrpc/connect';
import { describe, expect, it, vi } from 'vitest';
import { ImChannel } from '@/api/client/im';
import { User } from '@/api/client/user';
import { PrepareImageExchangeReplySchema } from '@/api/schema/gen/im/v1/im_pb';
import { AlbumPermission } from '@/api/schema/gen/user/v1/user_pb';
import { t } from '@/app/texts/texts';
import { MessageStatus } from '@/im/client/store/records';
import { AlbumApplyContent, ExchangeContent } from '@/im/contents';
import { AlbumAnswer } from '@/im/contents/AlbumAnswer';
import { eventually } from '@/test/testWorld';
import { overlay } from '@/ui_kit/feedback/overlay';
import { choosePhotoToSwap } from '../input/chooseContent';
import { ann, ben, openChat, recallAsBen, receive, startWorldForEachTest, world } from './testChat';

// `spy: true` keeps the module's real functions but lets a test replace one, as the last test does
// with `choosePhotoToSwap`.
vi.mock('../input/chooseContent', { spy: true });

startWorldForEachTest();

describe('PartnerRequests', () => {
  it('lets the user accept a request for album access before the partner’s profile has loaded', async () => {
    vi.spyOn(User, 'getMetaByImUids').mockResolvedValue(undefined);
    // Only the first `GetInfo` fails, since the mock returns normally afterwards. A later lookup
    // can therefore succeed.
    const onGetInfo = vi.fn().mockRejectedValueOnce(new ConnectError('No response', Code.DeadlineExceeded));
    const failFirstGetInfo: Interceptor = (next) => async (call) => {
      if (call.method.name === 'GetInfo') await onGetInfo();
      return next(call);
    };
    const chat = openChat(await world.startApp(ann, { interceptors: [failFirstGetInfo] }));
    const request = { type: AlbumApplyContent.type, albumApply: { status: AlbumAnswer.none } };
    world.backend.messenger.sendAs(ben.uid, ann.uid, request);
    await eventually(() => expect(chat.messages.all).toHaveLength(1));
    await eventually(() => expect(onGetInfo).toHaveBeenCalledOnce());
    // A `userId` of 0 shows that the profile is still missing, so accepting the request can't rely
    // on this value.
    expect(chat.partner!.userId).toBe(0);
    await chat.requests.agreeToAlbumRequest(chat.messages.newest!);
    const { list } = await world.client(AlbumPermission, ann).getAllowedUserList({});
    expect(list).toMatchObject([{ userId: ben.id }]);
  });

  it('lets the user retry a photo swap if their photo couldn’t be sent', async () => {
    const app = await world.startApp(ann);
    const chat = openChat(app);
    app.phone.network = ['none'];
    void chat.composer.sendContent(ExchangeContent.create({ id: 'offer', localPath: 'local:photo' }));
    await eventually(() => expect(chat.messages.newest?.type).toBe(ExchangeContent.type));
    expect(chat.requests.hasAnsweredSwap('offer')).toBe(true);
    expect(chat.requests.hasAnsweredSwap('another offer')).toBe(false);
    // The user's own photo counts as an answer while it is being sent. Passing in a copy with
    // status `failed` ends that without waiting for a real send to fail.
    chat.onMessageRefreshed({ ...chat.messages.newest!, status: MessageStatus.failed });
    expect(chat.requests.hasAnsweredSwap('offer')).toBe(false);
  });

  it('doesn’t send the user’s photo if the partner withdraws their offer to swap photos', async () => {
    const chat = openChat(await world.startApp(ann));
    const offer = await receive(chat, 'an offer');
    const prepared = create(PrepareImageExchangeReplySchema, { exchangeId: 'offer', canSend: true });
    vi.spyOn(ImChannel, 'prepareImageExchange').mockResolvedValue(prepared);
    const photo = ExchangeContent.create({ id: 'offer', localPath: 'local:photo' });
    // The offer is recalled while the user is choosing a photo. Waiting for `revoke` makes sure
    // that the chat knows this before the photo is returned, so `answerSwap` must notice it after
    // the choice, although `canSend` was true.
    vi.mocked(choosePhotoToSwap).mockImplementation(async () => {
      recallAsBen(offer);
      await eventually(() => expect(chat.messages.newest!.extra.revoke).toBe(true));
      return [photo];
    });
    await chat.requests.answerSwap(offer, ExchangeContent.create({ id: 'offer' }));
    expect(chat.messages.all).toHaveLength(1);
    expect(overlay.toast?.text).toBe(t('messageRecalled'));
  });
});
