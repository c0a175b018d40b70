import type { ReportError } from '@/app/phone/reportErrors';
import type { TextKey } from '@/app/texts/texts';
import { showAndReportError } from '../feedback/showAndReportError';
import { requestPermission } from './ensurePermission';

/** The message for each error that browsers report when a device can't be opened. */
const texts: Record<'camera' | 'microphone', Record<string, TextKey>> = {
  camera: {
    NotAllowedError: 'enableCameraInSettings',
    NotFoundError: 'cameraNotFound',
    NotReadableError: 'deviceInUse',
  },
  microphone: {
    NotAllowedError: 'enableMicrophone',
    NotFoundError: 'microphoneNotFound',
    NotReadableError: 'deviceInUse',
  },
};

/** Shows why the camera or microphone can't be opened. */
export async function showDeviceError(
  error: unknown,
  purpose: 'cameraPhoto' | 'cameraVideo' | 'audio',
  reportError: ReportError,
): Promise<void> {
  const { name } = error as DOMException;
  // The user may have revoked a permission in the meantime. Then `requestPermission` says which one.
  if (name === 'NotAllowedError' && !(await requestPermission(purpose))) return;
  showAndReportError(error, reportError, texts[purpose === 'audio' ? 'microphone' : 'camera'][name]);
}
