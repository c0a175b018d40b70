import { UserAlbumPermission } from '@/api/client/user';
import type { Services } from '@/app/services';
import { type People, peopleOf } from '@/people/People';
import { PagedList, pagesOf } from '@/ui_kit/lists/PagedList';

/** Who may look into the private album while it isn't open to everybody. */
export class AllowedPeople {
  readonly list: PagedList<number>;
  private readonly people: People;

  constructor(services: Services) {
    this.people = peopleOf(services);
    this.list = new PagedList({
      ...pagesOf(
        (last = 0) => this.people.learnAll(UserAlbumPermission.getAllowedUserList(last), ({ list }) => list),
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
