import { observer } from 'mobx-react-lite';
import { t } from '@/app/texts/texts';
import { usePeople } from '@/people/People';
import { AppButton } from '@/ui_kit/buttons/AppButton';

/**
 * A button to follow a person. For people whom the user already follows, it is only a label: unfollowing is
 * possible on the person's page.
 */
export const FollowButton = observer(function FollowButton({ userId }: { userId: number }) {
  const people = usePeople();
  const { isFollowing, isFollower } = people.get(userId);
  const size = { kind: 'secondary', width: 70, height: 26, radius: 13, labelSize: 11 } as const;
  if (isFollowing) {
    return (
      <AppButton {...size} labelColor="var(--secondary)" borderColor="var(--outline)">
        {t(isFollower ? 'mutualFollow' : 'following')}
      </AppButton>
    );
  }
  return (
    <AppButton
      {...size}
      labelColor="var(--primary)"
      borderColor="var(--primary)"
      onClick={() => people.follow(userId)}
    >
      {t(isFollower ? 'followBack' : 'follow')}
    </AppButton>
  );
});
