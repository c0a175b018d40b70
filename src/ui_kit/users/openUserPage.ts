import { openNamedRoute } from '@/app/navigation/openNamedRoute';

interface UserPageOptions {
  userId: number;
  /** The number of the pin (an extra position on the map) at which the user was found. */
  pinNumber?: number;
  distance?: string;
}

export const openUserPage = ({ userId, pinNumber, distance }: UserPageOptions) =>
  openNamedRoute('/user_user_home', { userId, shadowNumber: pinNumber, distance });
