import { page } from '@/app/navigation/page';

export const accountRoutes = [
  page('/login_login_main', () => import('./login/LoginMainPage')),
  page('/login_login_mobile', () => import('./login/PhoneLoginPage')),
  page('/login_login_bind', () => import('./login/BindPhonePage')),
  page('/login_init_password', () => import('./password/InitPasswordPage')),
  page('/login_init_profile', () => import('./profile/InitProfilePage')),
  page('/me_setting_password', () => import('./change/ChangePasswordPage')),
  page('/me_setting_phone', () => import('./change/ChangePhonePage')),
  page('/me_verify_face', () => import('./face/FaceVerifyPage')),
];
