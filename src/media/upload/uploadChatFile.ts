import { mediaHosts } from '@/app/addresses';
import { formatDate } from '@/app/dates';
import { nameUpload } from './nameUpload';
import { putObject } from './objectStore';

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
  image: (file: Blob) => upload(file, 'media', 'image/jpeg', 'jpg'),
  burnImage: (file: Blob) => upload(file, 'flame', 'image/jpeg', 'jpg'),
  video: (file: Blob) => upload(file, 'media', 'video/mp4', 'mp4'),
  voice: (file: Blob) => {
    const [type = ''] = file.type.split(';');
    const ending = voiceEndings[type];
    return ending ? upload(file, 'media', type, ending) : upload(file, 'media', 'audio/x-aac', 'aac');
  },
};

async function upload(file: Blob, folder: string, type: string, ending: string): Promise<string> {
  const { date, name } = nameUpload();
  const key = `${folder}/${formatDate(date, 'yyyyMMdd')}/${name}.${ending}`;
  await putObject(BUCKET, key, file, type);
  return `${mediaHosts.chat}/${key}`;
}
