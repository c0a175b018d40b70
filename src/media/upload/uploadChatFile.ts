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

/** Each uploads a file of a chat message and gives its web address, which opens with a signature. */
export const uploadChatFile = {
  image: (file: Blob, onProgress?: OnProgress) => upload(file, 'media', 'image/jpeg', 'jpg', onProgress),
  burnImage: (file: Blob, onProgress?: OnProgress) => upload(file, 'flame', 'image/jpeg', 'jpg', onProgress),
  video: (file: Blob, onProgress?: OnProgress) => upload(file, 'media', 'video/mp4', 'mp4', onProgress),
  voice: (file: Blob) => {
    const [type = ''] = file.type.split(';');
    const ending = voiceEndings[type];
    return ending ? upload(file, 'media', type, ending) : upload(file, 'media', 'audio/x-aac', 'aac');
  },
};

async function upload(
  file: Blob,
  folder: string,
  type: string,
  ending: string,
  onProgress?: OnProgress,
): Promise<string> {
  const { date, name } = nameUpload();
  const key = `${folder}/${formatDate(date, 'yyyyMMdd')}/${name}.${ending}`;
  await putObject(BUCKET, key, file, type, onProgress);
  return `${mediaHosts.chat}/${key}`;
}
