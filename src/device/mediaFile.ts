/** What files begin with, by byte. Of a text like an SVG or a page nothing is listed: it could hold code. */
const beginnings: [type: string, sign: RegExp][] = [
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

export interface MediaAddress {
  address: string;
  type: string;
}

/** What a file is by its bytes, whatever it is called; undefined for anything but pictures, videos and sounds. */
export async function mediaType(file: Blob): Promise<string | undefined> {
  const head = String.fromCharCode(...new Uint8Array(await file.slice(0, HEAD_BYTES).arrayBuffer()));
  return beginnings.find(([, sign]) => sign.test(head))?.[0];
}

/**
 * An address under which views can show a picture, video or sound; whoever asks for it revokes it. The type is what
 * the bytes show, not what the file claims, and anything else fails: a browser runs the code in some files, and an
 * address that the app makes for a file is part of the app.
 */
export async function mediaAddress(file: Blob): Promise<MediaAddress> {
  const type = await mediaType(file);
  if (!type) throw new Error(`Neither picture nor video nor sound, but called ${file.type || 'nothing'}`);
  // biome-ignore lint/plugin: this is the one place.
  return { address: URL.createObjectURL(file.slice(0, file.size, type)), type };
}
