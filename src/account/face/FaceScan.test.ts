import { expect, it, vi } from 'vitest';
import { camera } from '@/device/camera';
import type { Face } from './Face';
import { FaceScan } from './FaceScan';
import { findFace } from './findFace';

vi.mock('@/device/camera', () => ({ camera: { frames: vi.fn() } }));
vi.mock('./findFace', () => ({ findFace: vi.fn() }));

/** What a scan finds whose time is over after so many looks, with the nose where it is at each, or nobody there. */
async function scan(looks: number, noseAt: (look: number) => number | undefined): Promise<boolean> {
  const faceScan = new FaceScan();
  let look = 0;
  vi.mocked(camera.frames).mockReturnValue({
    read: async () => ({ value: {} }),
    cancel: async () => {},
  } as never);
  vi.mocked(findFace).mockImplementation(async () => {
    const nose = noseAt(look++);
    if (look === looks) faceScan.end();
    return nose === undefined ? undefined : ({ nose } as Face);
  });
  await faceScan.follow({} as MediaStream);
  return faceScan.isAlive;
}

const nod = (look: number) => 0.4 + 0.07 * Math.sin(look / 3);

it.each<[who: string, looks: number, noseAt: (look: number) => number | undefined, isAlive: boolean]>([
  ['somebody who nods', 40, nod, true],
  ['somebody who nods out of sight now and then', 40, (look) => (look % 4 ? nod(look) : undefined), true],
  ['a photo', 40, () => 0.4, false],
  ['a photo that is there for a moment', 40, (look) => (look < 5 ? 0.4 : undefined), false],
  ['somebody who nods before a slow phone', 2, nod, true],
  ['a photo before a slow phone', 2, () => 0.4, false],
])('%s', async (_, looks, noseAt, isAlive) => {
  expect(await scan(looks, noseAt)).toBe(isAlive);
});
