import { expect, it, vi } from 'vitest';
import { camera } from '@/device/camera';
import type { Face } from './Face';
import { FaceScan } from './FaceScan';
import { findFace } from './findFace';

vi.mock('@/device/camera', () => ({ camera: { frames: vi.fn() } }));
vi.mock('./findFace', () => ({ findFace: vi.fn() }));

/** What a scan finds that looks so many times, with the nose where it is at each, or nobody there. */
async function scan(looks: number, noseAt: (look: number) => number | undefined): Promise<boolean> {
  let look = 0;
  const read = async () => ({ value: look < looks ? {} : undefined });
  vi.mocked(camera.frames).mockReturnValue({ read, cancel: async () => {} } as never);
  vi.mocked(findFace).mockImplementation(async () => {
    const nose = noseAt(look++);
    return nose === undefined ? undefined : ({ nose } as Face);
  });
  const faceScan = new FaceScan();
  await faceScan.follow({} as MediaStream);
  return faceScan.isAlive;
}

const nod = (look: number) => 0.4 + 0.07 * Math.sin(look / 3);

it.each<[who: string, looks: number, noseAt: (look: number) => number | undefined, isAlive: boolean]>([
  ['somebody who nods', 40, nod, true],
  ['somebody who nods out of sight now and then', 40, (look) => (look % 4 ? nod(look) : undefined), true],
  ['a photo', 40, () => 0.4, false],
  ['a photo that is there for a moment', 40, (look) => (look < 5 ? 0.4 : undefined), false],
  ['anybody before a phone that is too slow to tell', 4, () => 0.4, true],
])('%s', async (_, looks, noseAt, isAlive) => {
  expect(await scan(looks, noseAt)).toBe(isAlive);
});
