import { UserAlbumPermission } from '@/api/client/user';
import type { Services } from '@/app/services';
import { peopleOf } from '@/people/People';
import { peoplePages } from '@/people/peoplePages';
import { PagedList } from '@/ui_kit/lists/PagedList';

/** Who may look into the private album while it isn't open to everybody. */
export class AllowedPeople {
  readonly list: PagedList<number>;

  constructor(services: Services) {
    this.list = new PagedList({
      ...peoplePages(
        peopleOf(services),
        (last = 0) => UserAlbumPermission.getAllowedUserList(last),
        ({ list, nextLast }) => ({ items: list.map(({ userId }) => userId), next: nextLast || undefined }),
      ),
      key: (userId) => userId,
    });
  }

  ready(): void {
    void this.list.start();
  }

  /** He stays in the list when the server refuses: he can still see the photos. */
  async revoke(userId: number): Promise<void> {
    if (await UserAlbumPermission.deleteAllowedUser(userId)) this.list.remove(userId);
  }
}
