interface Size {
  width: number;
  height: number;
}

interface Box extends Size {
  x: number;
  y: number;
}

/**
 * Returns two keyframes for the animation between a full-screen slide and its thumbnail. In `inThumbnail`,
 * the slide's picture has the position, size and crop of the thumbnail.
 */
export function thumbnailKeyframes(screen: Size, picture: Size, thumbnail: Box, radius = 0) {
  const fit = Math.min(screen.width / picture.width, screen.height / picture.height);
  const shown = { width: picture.width * fit, height: picture.height * fit };
  const scale = Math.max(thumbnail.width / shown.width, thumbnail.height / shown.height);
  const x = thumbnail.x + thumbnail.width / 2 - (screen.width / 2) * scale;
  const y = thumbnail.y + thumbnail.height / 2 - (screen.height / 2) * scale;
  const clipTo = ({ width, height }: Size, radius: number) =>
    `inset(${px((screen.height - height) / 2)} ${px((screen.width - width) / 2)} round ${px(radius)})`;
  return {
    inThumbnail: {
      transformOrigin: '0 0',
      transform: `translate(${px(x)}, ${px(y)}) scale(${scale})`,
      clipPath: clipTo({ width: thumbnail.width / scale, height: thumbnail.height / scale }, radius / scale),
    },
    fullScreen: {
      transformOrigin: '0 0',
      transform: 'translate(0px, 0px) scale(1)',
      clipPath: clipTo(shown, 0),
    },
  };
}

const px = (length: number) => `${Math.round(length * 100) / 100}px`;
