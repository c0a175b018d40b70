// For tests: replaces the functions that process pictures and videos in web workers, which Node doesn't have.

export const compressImageToSize = async (file: Blob) => file;

export const inspectImage = async (file: Blob) => ({ width: 3000, height: 4000, thumbnail: file });

export const inspectVideo = async (file: Blob) => ({
  width: 720,
  height: 1280,
  duration: 8,
  thumbnail: file,
});
