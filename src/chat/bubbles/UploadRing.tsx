import { observer } from 'mobx-react-lite';
import { type MessageRecord, MessageStatus } from '@/im/client/store/records';
import { ImageContent, VideoContent } from '@/im/contents';
import { useIm } from '@/im/service/imOf';
import styles from './UploadRing.module.css';

/** Photos and videos tell in their own place how far they are. */
export const hasUploadRing = ({ body }: MessageRecord) =>
  body.type === ImageContent.type || body.type === VideoContent.type;

/** Over a picture on its way out. Until something has moved, and while the server answers, it only turns. */
export const UploadRing = observer(function UploadRing({ message }: { message: MessageRecord }) {
  const { clientMsgNo, status } = message;
  const share = useIm().uploads.shareOf(clientMsgNo) ?? 0;
  if (status !== MessageStatus.sending) return null;
  const isMoving = share > 0 && share < 1;
  return (
    <span
      className={styles.veil}
      role="progressbar"
      aria-valuenow={isMoving ? Math.round(share * 100) : undefined}
    >
      <svg className={styles.ring} viewBox="0 0 36 36" data-turning={!isMoving} aria-hidden="true">
        <circle cx="18" cy="18" r="16" />
        <circle
          cx="18"
          cy="18"
          r="16"
          pathLength="100"
          strokeDasharray={`${isMoving ? Math.max(share * 100, 4) : 20} 100`}
        />
      </svg>
    </span>
  );
});
