import { mediaHosts } from '@/app/addresses';
import { formatDate } from '@/app/dates';
import { nameUpload } from './nameUpload';
import { putObject, type UploadOptions } from './objectStore';

const BUCKET = 'quon-im';

interface FileFormat {
  contentType: string;
  extension: string;
}

const jpeg: FileFormat = { contentType: 'image/jpeg', extension: 'jpg' };
const mp4: FileFormat = { contentType: 'video/mp4', extension: 'mp4' };
const aac: FileFormat = { contentType: 'audio/x-aac', extension: 'aac' };

/** The extensions of the formats in which browsers record voice messages. */
const voiceExtensions: Record<string, string> = {
  'audio/aac': 'aac',
  'audio/mp4': 'm4a',
  'audio/ogg': 'oga',
  'audio/webm': 'weba',
};

/** Each function uploads a file for a chat message, and resolves to the file's URL without a signature. */
export const uploadChatFile = {
  image: (file: Blob, options: UploadOptions) => upload(file, 'media', jpeg, options),
  /** Uploads the picture of a snap, which the receiver can open only once. */
  snap: (file: Blob, options: UploadOptions) => upload(file, 'flame', jpeg, options),
  video: (file: Blob, options: UploadOptions) => upload(file, 'media', mp4, options),
  voice: (file: Blob, options: UploadOptions) => upload(file, 'media', voiceFormatOf(file), options),
};

/** Files in an unknown format are uploaded as AAC. */
function voiceFormatOf(file: Blob): FileFormat {
  const [contentType = ''] = file.type.split(';');
  const extension = voiceExtensions[contentType];
  return extension ? { contentType, extension } : aac;
}

async function upload(
  file: Blob,
  folder: 'media' | 'flame',
  { contentType, extension }: FileFormat,
  options: UploadOptions,
): Promise<string> {
  const { date, name } = nameUpload();
  const key = `${folder}/${formatDate(date, 'yyyyMMdd')}/${name}.${extension}`;
  await putObject({ bucket: BUCKET, key, file, contentType }, options);
  return `${mediaHosts.chat}/${key}`;
}
