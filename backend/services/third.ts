import type { ServiceImpl } from '@connectrpc/connect';
import type { Oss, Sms, Sts } from '@/api/schema/gen/third/v1/third_pb';
import type { Backend } from '../backend';
import { callerOf } from '../caller';
import { minute } from '../clock';
import { Limiter } from '../limiter';
import { chatBucket, uploadBucket } from '../media';
import { notFound, tooMany } from '../refusal';
import { badPhone, isPhone } from './login';

/** Signed addresses for files that aren't open to everybody. */
export function ossService({ media }: Backend): Partial<ServiceImpl<typeof Oss>> {
  return {
    getSignedURL({ objectKey, width, bucketName }, context) {
      const { userId } = callerOf(context);
      const path = media.pathOf(`${bucketName || uploadBucket}/${objectKey}`);
      const object = media.objects.get(path);
      // A chat's media belong to its people, who know the key; other files open up once they are approved.
      const mayRead =
        path.startsWith(`${chatBucket}/`) || object?.review === 'approved' || object?.owner === userId;
      if (!object || !mayRead || object.restricted)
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
  return {
    sendCodeByTencent({ phone }) {
      if (!isPhone(phone)) throw badPhone();
      if (!recent.allows(phone)) throw tooMany('发送过于频繁，请稍后再试', 'Too many codes, try again later');
      recent.count(phone);
      smsCodes.send(phone);
      return {};
    },
  };
}
