import { ChannelType, Text } from '@/api/schema/gen/imrisk/v1/imrisk_pb';
import { callApi } from './callApi';

export const ImriskText = {
  checkChatImage: (image: { channelId: string; channelType: number; detectId: string; imageUrl: string }) =>
    callApi(
      Text.method.checkChatImage,
      {
        detectId: image.detectId,
        objectKey: objectKeyOf(image.imageUrl),
        bucketName: 'quon-im',
        channelId: image.channelId,
        channelType: image.channelType in ChannelType ? image.channelType : undefined,
      },
      { silent: true },
    ),
};

/** Returns the object key that a URL contains. A string that is already an object key stays unchanged. */
function objectKeyOf(imageUrl: string): string {
  return new URL(imageUrl, 'https://any.host').pathname.slice(1);
}
