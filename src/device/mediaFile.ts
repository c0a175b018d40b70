/**
 * The first bytes of each file type. SVG and HTML are missing on purpose, because they can contain scripts.
 */
const signatures: [type: string, signature: RegExp][] = [
  ['image/jpeg', /^\xff\xd8\xff/],
  ['image/png', /^\x89PNG/],
  ['image/gif', /^GIF8[79]a/],
  ['image/webp', /^RIFF.{4}WEBP/s],
  ['image/bmp', /^BM.{4}\0{4}/s],
  ['image/avif', /^.{4}ftypavi[fs]/s],
  ['image/heic', /^.{4}ftyp(hei[cxms]|hev[cxms]|mif1|msf1)/s],
  ['audio/mp4', /^.{4}ftypM4[AB]/s],
  ['video/mp4', /^.{4}(ftyp|moov|mdat|wide|free|skip)/s],
  ['video/webm', /^.E\xdf\xa3/s],
  ['audio/ogg', /^OggS/],
  ['audio/wav', /^RIFF.{4}WAVE/s],
  ['audio/amr', /^#!AMR/],
  ['audio/flac', /^fLaC/],
  ['audio/aac', /^\xff[\xf0\xf1\xf8\xf9]/],
  ['audio/mpeg', /^(ID3|\xff[\xe2-\xff])/],
];

const HEAD_BYTES = 16;

export interface MediaUrl {
  url: string;
  type: string;
}

/**
 * Detects the type of a picture, video or audio file from its content. Resolves to undefined for all other
 * files.
 */
export async function mediaType(file: Blob): Promise<string | undefined> {
  const head = String.fromCharCode(...new Uint8Array(await file.slice(0, HEAD_BYTES).arrayBuffer()));
  return signatures.find(([, signature]) => signature.test(head))?.[0];
}

/**
 * Creates an object URL for a picture, video or audio file. Callers must revoke the URL. Rejects all other
 * files, because object URLs belong to the app's origin, and a script in a file could access the app's data.
 */
export async function createMediaUrl(file: Blob): Promise<MediaUrl> {
  const type = await mediaType(file);
  if (!type) throw new Error(`Not a picture, video or sound. Its declared type is "${file.type}"`);
  const typed = file.type === type ? file : file.slice(0, file.size, type);
  // biome-ignore lint/plugin: only this function may create object URLs.
  return { url: URL.createObjectURL(typed), type };
}
