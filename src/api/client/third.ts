import { type AliCredentialReply, Oss, Sms, type SmsTemplate, Sts } from '@/api/schema/gen/third/v1/third_pb';
import { callApi } from './callApi';
import { apiEnvironment } from './environment';

export const ThirdOss = {
  /** The web address of a stored file, for a while. An empty bucket or a width of 0 leaves the choice to the server. */
  getSignedURL: async (bucketName: string, objectKey: string, width: number) =>
    (
      await callApi(
        Oss.method.getSignedURL,
        { objectKey, width, bucketName },
        // The place where the file would show says that there is none, and asks again when nobody answers.
        { onMissing() {}, unanswered: 'throw' },
      )
    )?.signedUrl,
};

export const ThirdSms = {
  sendCodeByTencent: (phone: string, template: SmsTemplate) =>
    callApi(Sms.method.sendCodeByTencent, { phone, areaCode: '86', template }),
};

export const ThirdSts = {
  getAliCredential: () => callApi(Sts.method.getAliCredential, {}, { onReply: storeStsCredential }),
};

function storeStsCredential(credential: AliCredentialReply): void {
  const { store } = apiEnvironment();
  store.setString('oss_key_id', credential.accessKeyId);
  store.setString('oss_key_secret', credential.accessKeySecret);
  store.setString('oss_expiration', credential.expiration);
  store.setString('oss_security_token', credential.securityToken);
}
