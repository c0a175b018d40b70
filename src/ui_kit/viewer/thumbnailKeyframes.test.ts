import { expect, it } from 'vitest';
import { thumbnailKeyframes } from './thumbnailKeyframes';

it('thumbnailKeyframes fits a wide picture into a square thumbnail by cropping its sides', () => {
  const screen = { width: 300, height: 600 };
  const picture = { width: 400, height: 200 };
  const thumbnail = { x: 20, y: 40, width: 100, height: 100 };

  const { inThumbnail, fullScreen } = thumbnailKeyframes(screen, picture, thumbnail, 10);

  // The picture is 300 x 150 on the screen, and 200 x 100 in the thumbnail, which crops 50 on each side.
  const scale = 100 / 150;
  expect(inThumbnail.transform).toBe(`translate(${20 + 50 - 100}px, ${40 + 50 - 200}px) scale(${scale})`);
  expect(inThumbnail.clipPath).toBe('inset(225px 75px round 15px)');
  expect(fullScreen.clipPath).toBe('inset(225px 0px round 0px)');
});
