import type { ServiceImpl } from '@connectrpc/connect';
import type { Oss, Sms, Sts } from '@/api/schema/gen/third/v1/third_pb';
import type { Backend } from '../backend';
import { addressKey, callerOf } from '../caller';
import { minute } from '../clock';
import { Limiter } from '../limiter';
import { chatBucket, uploadBucket } from '../media';
import { notFound, tooMany } from '../refusal';
import { imUidOf } from '../users';
import { badPhone, isPhone } from './login';

/** Signed addresses for files that aren't open to everybody. */
export function ossService({ media, messenger }: Backend): Partial<ServiceImpl<typeof Oss>> {
  const mayRead = (userId: number, path: string) => {
    const object = media.objects.get(path);
    if (object?.owner === userId) return true;
    // A chat's files belong to its people; others open up once they are approved.
    if (path.startsWith(`${chatBucket}/`)) return messenger.files.mayOpen(imUidOf(userId), path);
    return object?.review === 'approved' && !object.restricted;
  };
  return {
    getSignedURL({ objectKey, width, bucketName }, context) {
      const path = `${bucketName || uploadBucket}/${objectKey}`;
      const { userId } = callerOf(context);
      // Not an error that a phone should show: the chat asks for every photo that it draws.
      if (messenger.files.isOffered(imUidOf(userId), path)) return { signedUrl: '' };
      if (!mayRead(userId, path))
        throw notFound('文件不存在或正在审核', 'No such file, or it is under review');
      return { signedUrl: media.sign(path, width) };
    },
  };
}

/** Short-lived credentials with which phones upload to the object store themselves. */
export function stsService({ media }: Backend): Partial<ServiceImpl<typeof Sts>> {
  return {
    getAliCredential(_, context) {
      const credential = media.issueCredential(callerOf(context).userId);
      return { ...credential, expiration: new Date(credential.expiration).toISOString() };
    },
  };
}

export function smsService({ smsCodes, now }: Backend): Partial<ServiceImpl<typeof Sms>> {
  const recent = new Limiter(now, 5, 10 * minute);
  const fromCaller = new Limiter(now, 100, 10 * minute);
  return {
    sendCodeByTencent({ phone }, { values }) {
      const address = values.get(addressKey);
      if (!isPhone(phone)) throw badPhone();
      if (!recent.allows(phone) || !fromCaller.allows(address))
        throw tooMany('发送过于频繁，请稍后再试', 'Too many codes, try again later');
      recent.count(phone);
      fromCaller.count(address);
      smsCodes.send(phone);
      return {};
    },
  };
}
