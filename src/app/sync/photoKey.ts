/** Identifies a photo by its file name, because its signed URL differs in each reply. */
export function photoKey(url: string): string {
  const [path = ''] = url.split('?', 1);
  return path.slice(path.lastIndexOf('/') + 1);
}
