import type { ServiceImpl } from '@connectrpc/connect';
import { FaceAuthStatus, type User } from '@/api/schema/gen/user/v1/user_pb';
import type { Backend } from '../backend';
import { dateTimeText } from '../formatting';
import { callerOf } from '../gateway/authentication';
import { failedPrecondition, invalidArgument } from '../gateway/errors';
import { faceStatusOf } from '../people/userStatus';
import { deleteAccount } from './deleteAccount';
import { linkLoginMethod } from './linkLoginMethod';
import { badPhone, isPhone, wrongCode } from './loginService';
import { passwordMethods } from './passwordMethods';
import { attemptSourceOf } from './trustedDevices';

/**
 * User service methods that manage the caller's account, such as changing the phone number and logging out.
 */
export function accountMethods(backend: Backend): Partial<ServiceImpl<typeof User>> {
  const { users, sessions, smsCodes, bans, media, reviews, messenger } = backend;

  const updatePhone: ServiceImpl<typeof User>['updatePhone'] = async ({ newPhone, code }, context) => {
    const { userId } = callerOf(context);
    if (!isPhone(newPhone)) throw badPhone();
    const holder = users.withPhone(newPhone);
    // The app repeats the request if the response got lost. The repeated request must succeed.
    if (holder?.id === userId) return {};
    const isRightCode = await smsCodes.accept(newPhone, code, attemptSourceOf(context, holder));
    if (!isRightCode) throw wrongCode();
    // Throws an error if another user already uses this number.
    linkLoginMethod(backend, userId, 'phone', newPhone);
    return {};
  };

  return {
    ...passwordMethods(backend),

    logout(_, context) {
      sessions.end(callerOf(context).token);
      messenger.disconnectLoggedOut();
      return { ok: true };
    },

    // Only checks the format: strangers must not find out whether a number has an account.
    checkPhone: ({ phone }) => ({ ok: isPhone(phone) }),
    updatePhone,
    // The app calls this method if the server has sent the code instead of the SMS SDK. All codes are checked in
    // the same way.
    updatePhoneByTencent: updatePhone,

    deregister({ reason, personalReason }, context) {
      const { userId } = callerOf(context);
      if (bans.featureBansOf(userId).length > 0) {
        throw failedPrecondition(
          '账号处于限制期内，暂时无法注销',
          'Your account is restricted and can’t be deleted yet',
        );
      }
      backend.reports.add('deregister', userId, { reason, personalReason });
      deleteAccount(backend, userId);
      return {};
    },

    getBanInfoList(_, context) {
      const list = bans.featureBansOf(callerOf(context).userId).map(({ banType, reason, until }) => ({
        banType,
        isBan: true,
        reason,
        isPermanent: until === undefined,
        endTime: until === undefined ? '' : dateTimeText(until),
      }));
      return { list };
    },

    getIsFace: (_, context) => ({ isFace: users.getExisting(callerOf(context).userId).profile.isFace }),
    getVerifyStatus: (_, context) => ({ status: faceStatusOf(users.getExisting(callerOf(context).userId)) }),

    faceVerifyNew({ photo }, context) {
      const { userId } = callerOf(context);
      if (!media.isOwn(media.pathOf(photo), userId)) {
        throw invalidArgument('未收到照片，请重试', 'Photo not received. Try again');
      }
      // Submits only the user's id, because the simulated reviewers don't look at the photo.
      reviews.submit('face', userId);
      const faceStatus = FaceAuthStatus.FaceAuthStatus_Pending;
      const { avatar } = users.getExisting(userId).profile;
      // If the user changes the avatar, they must verify their face again.
      users.patch(userId, { faceStatus, checkedAvatar: avatar });
      return { status: faceStatus };
    },
  };
}
