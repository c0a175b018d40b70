/*
 * Puts the face check on `window`, where tests can call it.
 */
import { checkAvatarFace } from '@/account/face/checkAvatarFace';

declare global {
  interface Window {
    checkAvatarFace: typeof checkAvatarFace;
  }
}
window.checkAvatarFace = checkAvatarFace;
