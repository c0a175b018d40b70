import { checkAvatarFace } from '@/account/face/findFace';

declare global {
  interface Window {
    checkAvatarFace: typeof checkAvatarFace;
  }
}
window.checkAvatarFace = checkAvatarFace;
