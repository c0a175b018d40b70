import { mediaHosts } from '@/app/addresses';
import { formatDate } from '@/app/dates';
import { nameUpload } from './nameUpload';
import { type OnProgress, putObject } from './objectStore';

const BUCKET = 'quon-im';

/** What phones record voices as; everything else goes under the name of the first. */
const voiceEndings: Record<string, string> = {
  'audio/aac': 'aac',
  'audio/mp4': 'm4a',
  'audio/ogg': 'oga',
  'audio/webm': 'weba',
};

type Watch = [onProgress?: OnProgress, signal?: AbortSignal];

/** Each uploads a file of a chat message and gives its web address, which opens with a signature. */
export const uploadChatFile = {
  image: (file: Blob, ...watch: Watch) => upload(file, 'media', 'image/jpeg', 'jpg', ...watch),
  burnImage: (file: Blob, ...watch: Watch) => upload(file, 'flame', 'image/jpeg', 'jpg', ...watch),
  video: (file: Blob, ...watch: Watch) => upload(file, 'media', 'video/mp4', 'mp4', ...watch),
  voice: (file: Blob, ...watch: Watch) => {
    const [type = ''] = file.type.split(';');
    const ending = voiceEndings[type];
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
  ...watch: Watch
): Promise<string> {
  const { date, name } = nameUpload();
  const key = `${folder}/${formatDate(date, 'yyyyMMdd')}/${name}.${ending}`;
  await putObject(BUCKET, key, file, type, ...watch);
  return `${mediaHosts.chat}/${key}`;
}
