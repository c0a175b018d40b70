import { checkAvatarFace } from '@/account/profile/avatarFace';

declare global {
  interface Window {
    checkAvatarFace: typeof checkAvatarFace;
  }
}
window.checkAvatarFace = checkAvatarFace;
