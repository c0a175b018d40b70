import type { ServiceImpl } from '@connectrpc/connect';
import type { Oss, Sts } from '@/api/schema/gen/third/v1/third_pb';
import { imUidOf } from '../accounts/users';
import type { Backend } from '../backend';
import { callerOf } from '../gateway/authentication';
import { notFound } from '../gateway/errors';
import { uploadBucket } from './media';
import { mayOpen } from './permissions';

/** Returns signed URLs of files that aren't public. */
export function ossService(backend: Backend): Partial<ServiceImpl<typeof Oss>> {
  const { media, messenger } = backend;
  return {
    getSignedURL({ objectKey, width, bucketName }, context) {
      const path = `${bucketName || uploadBucket}/${objectKey}`;
      const { userId } = callerOf(context);
      // Returns an empty URL instead of an error, because the app requests the URLs of all photos in a chat,
      // even of those that it can't open yet.
      if (messenger.files.isOffered(imUidOf(userId), path)) return { signedUrl: '' };
      if (!mayOpen(backend, userId, path))
        throw notFound('文件不存在或正在审核', 'File not found or still under review');
      return { signedUrl: media.signedUrlOf(path, userId, width) };
    },
  };
}

/** Returns temporary credentials that let phones upload files directly to the object store. */
export function stsService({ media }: Backend): Partial<ServiceImpl<typeof Sts>> {
  return {
    getAliCredential(_, context) {
      const credential = media.credentials.issue(callerOf(context).userId);
      return { ...credential, expiration: new Date(credential.expiration).toISOString() };
    },
  };
}
