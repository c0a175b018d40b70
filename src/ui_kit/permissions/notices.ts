import type { KeyOf } from '@/app/stores/storedKeys';
import type { TextKey } from '@/app/texts/texts';

interface Notice {
  reason: TextKey;
  allow: TextKey;
  refuse: TextKey;
  /** Set once the user has agreed: the notice doesn't come again. */
  consent: KeyOf<'bool'>;
}

/** What the app says before the phone asks for a permission. */
export const notices = {
  nearbyUsers: {
    reason: 'text00094',
    allow: 'text00095',
    refuse: 'text00096',
    consent: 'permission_location',
  },
  currentCity: {
    reason: 'text00097',
    allow: 'text00095',
    refuse: 'text00096',
    consent: 'permission_location',
  },
  nearbySpots: {
    reason: 'text00098',
    allow: 'text00095',
    refuse: 'text00093',
    consent: 'permission_location',
  },
  album: { reason: 'text00099', allow: 'text00100', refuse: 'text00093', consent: 'permission_album' },
  cameraPhoto: {
    reason: 'text00101',
    allow: 'text00102',
    refuse: 'text00093',
    consent: 'permission_camera_photo',
  },
  audio: { reason: 'text00103', allow: 'text00104', refuse: 'text00093', consent: 'permission_audio' },
  storage: { reason: 'text00105', allow: 'text00100', refuse: 'text00093', consent: 'permission_storage' },
  cameraVideo: {
    reason: 'text00106',
    allow: 'text00102',
    refuse: 'text00093',
    consent: 'permission_camera_video',
  },
} as const satisfies Record<string, Notice>;

export type PermissionNoticeKind = keyof typeof notices;
