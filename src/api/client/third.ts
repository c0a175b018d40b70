import { type AliCredentialReply, Oss, Sms, type SmsTemplate, Sts } from '@/api/schema/gen/third/v1/third_pb';
import { callApi } from './callApi';
import { apiEnvironment } from './environment';

export const ThirdOss = {
  /**
   * Returns a temporary URL of a stored file. The server chooses the bucket if `bucketName` is empty, and the
   * size of the picture if `width` is 0.
   */
  getSignedURL: async (bucketName: string, objectKey: string, width: number) =>
    (
      await callApi(
        Oss.method.getSignedURL,
        { objectKey, width, bucketName },
        // Don't show an error, because the view itself shows that the file is missing, and retries.
        { onMissing() {}, unanswered: 'throw' },
      )
    )?.signedUrl,
};

export const ThirdSms = {
  sendCodeByTencent: (phone: string, template: SmsTemplate) =>
    callApi(Sms.method.sendCodeByTencent, { phone, areaCode: '86', template }),
};

export const ThirdSts = {
  /** Throws if the server doesn't answer, so that the code that started the upload can show the error. */
  getAliCredential: () =>
    callApi(Sts.method.getAliCredential, {}, { unanswered: 'throw', onReply: storeStsCredential }),
};

function storeStsCredential(credential: AliCredentialReply): void {
  const { store } = apiEnvironment();
  store.setString('oss_key_id', credential.accessKeyId);
  store.setString('oss_key_secret', credential.accessKeySecret);
  store.setString('oss_expiration', credential.expiration);
  store.setString('oss_security_token', credential.securityToken);
}
