import { observer } from 'mobx-react-lite';
import { type MessageRecord, MessageStatus } from '@/im/client/store/records';
import { ImageContent, VideoContent } from '@/im/contents';
import { useIm } from '@/im/service/imOf';
import styles from './UploadRing.module.css';

/**
 * Photos and videos show an `UploadRing` while they are being sent. All other messages show a
 * `SendStatusMark`.
 */
export const hasUploadRing = ({ body }: MessageRecord) =>
  body.type === ImageContent.type || body.type === VideoContent.type;

/** Keeps the arc visible when an upload has just started. */
const MIN_ARC_PERCENT = 4;
const TURNING_ARC_PERCENT = 20;

/** Shows the upload progress, or a spinner while the app waits for the server. */
export const UploadRing = observer(function UploadRing({ message }: { message: MessageRecord }) {
  const { clientMsgNo, status } = message;
  const progress = useIm().uploads.progressOf(clientMsgNo) ?? 0;
  if (status !== MessageStatus.sending) return null;
  const isUploading = progress > 0 && progress < 1;
  const arcPercent = isUploading ? Math.max(progress * 100, MIN_ARC_PERCENT) : TURNING_ARC_PERCENT;
  return (
    <span
      className={styles.overlay}
      role="progressbar"
      aria-valuenow={isUploading ? Math.round(progress * 100) : undefined}
    >
      <svg className={styles.ring} viewBox="0 0 36 36" data-turning={!isUploading} aria-hidden="true">
        <circle cx="18" cy="18" r="16" />
        <circle cx="18" cy="18" r="16" pathLength="100" strokeDasharray={`${arcPercent} 100`} />
      </svg>
    </span>
  );
});
