import { observer } from 'mobx-react-lite';
import type { RefObject } from 'react';
import type { SdVisit } from '@/api/schema/gen/sns/v1/sns_pb';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { usePeople } from '@/people/People';
import { GradientActionButton } from '@/ui_kit/buttons/GradientActionButton';
import { Icon } from '@/ui_kit/images/Icon';
import { UserAvatar } from '@/ui_kit/images/UserAvatar';
import { VirtualList } from '@/ui_kit/lists/VirtualList';
import { bodyAndRole } from '@/ui_kit/users/bodyFacts';
import { PersonFact, PersonRow } from '@/ui_kit/users/PersonRow';
import { visitKey } from './makeVisitorList';
import styles from './VisitorRows.module.css';

interface VisitorRowsProps {
  visits: readonly SdVisit[];
  /** Users without a membership see all visits if there are no more than this many. */
  maxFreeVisits: number;
  /** If there are more visits, users without a membership see only this many. The next rows are blurred. */
  unlockedCount: number;
  scroller: RefObject<HTMLElement | null>;
}

const MAX_LOCKED_ROWS = 5;
/** The number of avatars in the offer to become a member. */
const OFFERED_AVATARS = 4;

export const VisitorRows = observer(function VisitorRows(props: VisitorRowsProps) {
  const { visits, maxFreeVisits, unlockedCount, scroller } = props;
  const isLocked = !useServices().currentUser.isVip && visits.length > maxFreeVisits;
  const shown = isLocked ? visits.slice(0, unlockedCount + MAX_LOCKED_ROWS) : visits;
  return (
    <>
      <VirtualList rows={shown} scroller={scroller}>
        {(visit, index) => (
          <VisitorRow key={visitKey(visit)} visit={visit} isLocked={isLocked && index >= unlockedCount} />
        )}
      </VirtualList>
      {isLocked && <UnlockOffer visits={visits.slice(-OFFERED_AVATARS)} />}
    </>
  );
});

const VisitorRow = observer(function VisitorRow({ visit, isLocked }: { visit: SdVisit; isLocked: boolean }) {
  const { userId, stealthMode, lastVisitTime, isByShadow, isUnread, distance } = visit;
  const known = usePeople().get(userId);
  return (
    <PersonRow
      // Incognito visitors have no user id, so `People` doesn't know them. The visit has a default avatar.
      person={stealthMode ? visit : known}
      height={72}
      edge={15}
      corner={distance}
      isNew={isUnread}
      isLocked={isLocked || stealthMode}
      testId="visitor"
    >
      {!stealthMode && <PersonFact>{bodyAndRole(visit)}</PersonFact>}
      <PersonFact>
        {stealthMode
          ? t('heVisitsIncognito')
          : t('visitedYouAt', { x: lastVisitTime }) + (isByShadow ? t('viaYourPin') : '')}
      </PersonFact>
    </PersonRow>
  );
});

/** An offer to become a member. It stays at the bottom of the screen and covers the last locked rows. */
const UnlockOffer = observer(function UnlockOffer({ visits }: { visits: readonly SdVisit[] }) {
  return (
    <section className={styles.offer}>
      <div className={styles.faces}>
        {visits.map((visit) => (
          <span key={visitKey(visit)} className={styles.face}>
            <UserAvatar avatar={visit.avatar} size={44} />
          </span>
        ))}
        <Icon className={styles.more} name="assets/images/icon_white_more_36.svg" width={30} color="#fff" />
      </div>
      {t('unlockVisitorsHint')}
      <GradientActionButton width={335} onClick={() => void openNamedRoute('/me_vip_pop')}>
        {t('unlockVisitors')}
      </GradientActionButton>
    </section>
  );
});
