import type { ServiceImpl } from '@connectrpc/connect';
import type { Oss, Sts } from '@/api/schema/gen/third/v1/third_pb';
import { imUidOf } from '../accounts/users';
import type { Backend } from '../backend';
import { callerOf } from '../gateway/authentication';
import { notFound } from '../gateway/errors';
import { chatBucket, uploadBucket } from './media';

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
