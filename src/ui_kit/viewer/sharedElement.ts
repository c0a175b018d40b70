interface Size {
  width: number;
  height: number;
}

export interface Box extends Size {
  x: number;
  y: number;
}

/**
 * Between a picture that shows whole in the middle of a screen and the same picture in its place on a page, which it
 * fills and where its edges are cut off: both as keyframes for an element that covers the screen.
 */
export function sharedElementKeyframes(screen: Size, picture: Size, place: Box, radius = 0) {
  const fit = Math.min(screen.width / picture.width, screen.height / picture.height);
  const shown = { width: picture.width * fit, height: picture.height * fit };
  const scale = Math.max(place.width / shown.width, place.height / shown.height);
  const x = place.x + place.width / 2 - (screen.width / 2) * scale;
  const y = place.y + place.height / 2 - (screen.height / 2) * scale;
  const clip = ({ width, height }: Size, round: number) =>
    `inset(${px((screen.height - height) / 2)} ${px((screen.width - width) / 2)} round ${px(round)})`;
  return {
    placed: {
      transformOrigin: '0 0',
      transform: `translate(${px(x)}, ${px(y)}) scale(${scale})`,
      clipPath: clip({ width: place.width / scale, height: place.height / scale }, radius / scale),
    },
    whole: { transformOrigin: '0 0', transform: 'translate(0px, 0px) scale(1)', clipPath: clip(shown, 0) },
  };
}

const px = (length: number) => `${Math.round(length * 100) / 100}px`;
