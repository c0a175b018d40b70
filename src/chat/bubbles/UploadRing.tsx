import { observer } from 'mobx-react-lite';
import { useIm } from '@/im/service/imOf';
import styles from './UploadRing.module.css';

/** Over a photo or video that is on its way out: how far it is. */
export const UploadRing = observer(function UploadRing({ clientMsgNo }: { clientMsgNo: string }) {
  const share = useIm().uploads.shareOf(clientMsgNo);
  if (share === undefined) return null;
  return (
    <span className={styles.veil} role="progressbar" aria-valuenow={Math.round(share * 100)}>
      <svg className={styles.ring} viewBox="0 0 36 36" aria-hidden="true">
        <circle cx="18" cy="18" r="16" />
        <circle cx="18" cy="18" r="16" pathLength="100" strokeDasharray={`${Math.max(share * 100, 3)} 100`} />
      </svg>
    </span>
  );
});
