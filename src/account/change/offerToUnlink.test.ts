/*
 * Runs `offerToUnlink` against a simulated user service and checks which accounts it unlinks. Each
 * test chooses the linked accounts, starts the offer, answers its dialog through the navigator,
 * and then compares the channels that the service was asked to unbind.
 */
import { describe, expect, it } from 'vitest';
import { ConnectChannel, UserConnect } from '@/api/schema/gen/user/v1/user_pb';
import { navigator } from '@/app/navigation/Navigator';
import { startTestLogin } from '@/test/testAccount';
import { offerToUnlink } from './offerToUnlink';

/**
 * Starts the app for a user with these linked accounts. `unlinked` lists the accounts that the app unlinks.
 */
async function startWithLinks(links: { bindWechat?: boolean; bindQq?: boolean; bindApple?: boolean }) {
  // The service fills this array after it has been returned, so tests must read it only when the
  // offer has finished.
  const unlinked: ConnectChannel[] = [];
  const { services } = await startTestLogin({
    preferences: { token: 'token-9' },
    replies: { profile: { userId: 9, imUid: 'quon-9' } },
    otherServices: (router) =>
      router.service(UserConnect, {
        // Returns the same links on every call, even after `unbind`.
        getConnectInfo: () => links,
        unbind({ channel }) {
          unlinked.push(channel);
          return {};
        },
      }),
  });
  return { services, unlinked };
}

async function answerDialog(isConfirmed: boolean): Promise<void> {
  // The dialog opens only after the linked accounts have been fetched. Closing the top layer too
  // early would close the page instead.
  await expect.poll(() => navigator.top?.kind).toBe('dialog');
  // The value given to `close` becomes the user's answer in `showConfirmDialog`.
  navigator.close(navigator.top, isConfirmed);
}

describe('offerToUnlink', () => {
  it('shows no dialog if no account is linked', async () => {
    const { services } = await startWithLinks({});
    await offerToUnlink(services);
    expect(navigator.top?.kind).toBe('page');
  });

  it('keeps the linked accounts if the user declines', async () => {
    const { services, unlinked } = await startWithLinks({ bindWechat: true });
    // Not awaited yet, because the offer can't finish until the dialog is answered.
    const offer = offerToUnlink(services);
    await answerDialog(false);
    await offer;
    expect(unlinked).toEqual([]);
  });

  it('unlinks all linked accounts if the user agrees', async () => {
    const { services, unlinked } = await startWithLinks({ bindWechat: true, bindQq: true, bindApple: true });
    const offer = offerToUnlink(services);
    await answerDialog(true);
    await offer;
    // The order is fixed, because the accounts are unlinked one after another in the order in
    // which they were collected.
    expect(unlinked).toEqual([ConnectChannel.WECHAT, ConnectChannel.QQ, ConnectChannel.APPLE]);
  });
});
