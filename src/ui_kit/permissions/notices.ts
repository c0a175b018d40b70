import type { KeyOf } from '@/app/stores/storedKeys';
import type { TextKey } from '@/app/texts/texts';

interface Notice {
  reason: TextKey;
  allow: TextKey;
  refuse: TextKey;
  /** The key under which the app stores that the user has agreed, so that the notice isn't shown again. */
  consent: KeyOf<'bool'>;
}

/** The content of the dialog that the app shows before the phone asks for a permission. */
export const notices = {
  nearbyUsers: {
    reason: 'permissionForNearbyUsers',
    allow: 'allowLocation',
    refuse: 'skip',
    consent: 'permission_location',
  },
  currentCity: {
    reason: 'permissionForCity',
    allow: 'allowLocation',
    refuse: 'skip',
    consent: 'permission_location',
  },
  nearbySpots: {
    reason: 'permissionForNearbyPlaces',
    allow: 'allowLocation',
    refuse: 'deny',
    consent: 'permission_location',
  },
  album: {
    reason: 'permissionForUpload',
    allow: 'allowStorage',
    refuse: 'deny',
    consent: 'permission_album',
  },
  cameraPhoto: {
    reason: 'permissionForCamera',
    allow: 'allowPermissions',
    refuse: 'deny',
    consent: 'permission_camera_photo',
  },
  audio: {
    reason: 'permissionForVoice',
    allow: 'allowMicrophone',
    refuse: 'deny',
    consent: 'permission_audio',
  },
  storage: {
    reason: 'permissionForSaving',
    allow: 'allowStorage',
    refuse: 'deny',
    consent: 'permission_storage',
  },
  cameraVideo: {
    reason: 'permissionForVideo',
    allow: 'allowPermissions',
    refuse: 'deny',
    consent: 'permission_camera_video',
  },
} as const satisfies Record<string, Notice>;

export type PermissionNoticeKind = keyof typeof notices;
