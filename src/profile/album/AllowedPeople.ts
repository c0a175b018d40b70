import { UserAlbumPermission } from '@/api/client/user';
import { type Choices, choicesOf } from '@/app/choices/Choices';
import type { Services } from '@/app/services';
import { peopleOf } from '@/people/People';
import { peoplePages } from '@/people/peoplePages';
import { PagedList } from '@/ui_kit/lists/PagedList';

/** Who may look into the private album while it isn't open to everybody. */
export class AllowedPeople {
  readonly list: PagedList<number>;
  private readonly choices: Choices;

  constructor(services: Services) {
    this.choices = choicesOf(services);
    this.list = new PagedList({
      ...peoplePages(
        peopleOf(services),
        (last = 0) => UserAlbumPermission.getAllowedUserList(last),
        ({ list, nextLast }, _, asked) => {
          const isAllowed = (userId: number) => this.choices.latest('albumAccess', userId, true, asked);
          const items = list.map(({ userId }) => userId).filter(isAllowed);
          return { items, next: nextLast || undefined };
        },
      ),
      key: (userId) => userId,
    });
  }

  ready(): void {
    void this.list.start();
  }

  /** He stays in the list when the server refuses: he can still see the photos. */
  async revoke(userId: number, hasLeft?: Promise<unknown>): Promise<void> {
    const isRevoked = await this.choices.choose('albumAccess', userId, false, true);
    await hasLeft;
    if (isRevoked) this.list.remove(userId);
  }
}
