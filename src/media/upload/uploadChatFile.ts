import { mediaHosts } from '@/app/addresses';
import { formatDate } from '@/app/dates';
import { nameUpload } from './nameUpload';
import { type OnProgress, putObject } from './objectStore';

const BUCKET = 'quon-im';

/** The formats in which browsers record voice messages. Any other format is uploaded as AAC. */
const voiceExtensions: Record<string, string> = {
  'audio/aac': 'aac',
  'audio/mp4': 'm4a',
  'audio/ogg': 'oga',
  'audio/webm': 'weba',
};

type UploadOptions = [onProgress?: OnProgress, signal?: AbortSignal];

/** Each function uploads a file of a chat message and resolves to its web address, without a signature. */
export const uploadChatFile = {
  image: (file: Blob, ...watch: UploadOptions) => upload(file, 'media', 'image/jpeg', 'jpg', ...watch),
  burnImage: (file: Blob, ...watch: UploadOptions) => upload(file, 'flame', 'image/jpeg', 'jpg', ...watch),
  video: (file: Blob, ...watch: UploadOptions) => upload(file, 'media', 'video/mp4', 'mp4', ...watch),
  voice: (file: Blob, ...watch: UploadOptions) => {
    const [type = ''] = file.type.split(';');
    const ending = voiceExtensions[type];
    return ending
      ? upload(file, 'media', type, ending, ...watch)
      : upload(file, 'media', 'audio/x-aac', 'aac', ...watch);
  },
};

async function upload(
  file: Blob,
  folder: string,
  type: string,
  ending: string,
  ...watch: UploadOptions
): Promise<string> {
  const { date, name } = nameUpload();
  const key = `${folder}/${formatDate(date, 'yyyyMMdd')}/${name}.${ending}`;
  await putObject(BUCKET, key, file, type, ...watch);
  return `${mediaHosts.chat}/${key}`;
}
