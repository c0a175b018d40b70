/*
 * Checks how granting and ending access to the private album shows up in the viewed person's
 * profile, in a toast and in the settings list. The tests open a fake home, call
 * `setOwnAlbumAccess` or the controller's `revoke`, and then look at the resulting state. Setting
 * `server.refusesChanges` makes the same calls fail, so that the state has to return to what it
 * was.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { openController } from '@/app/navigation/testPage';
import { t } from '@/app/texts/texts';
import { overlay } from '@/ui_kit/feedback/overlay';
import { openTestHome, owner } from '../home/openTestHome';
import { AlbumSettingsController } from './AlbumSettingsController';
import { setOwnAlbumAccess } from './setOwnAlbumAccess';

beforeEach(() => {
  // The toast belongs to the shared `overlay`, so one left by an earlier test could otherwise
  // satisfy the toast check.
  overlay.closeToast();
});

describe('the user’s private album', () => {
  it('can be unlocked for another user', async () => {
    const { home, services } = await openTestHome();
    await setOwnAlbumAccess(services, owner.userId, true);
    expect(home.profile.details?.allowedAlbumPermission).toBe(true);
    expect(overlay.toast?.text).toBe(t('albumAccessGiven'));
  });

  it('stays locked for another user if the server rejects the change', async () => {
    const { home, server, services } = await openTestHome();
    server.refusesChanges = true;
    await setOwnAlbumAccess(services, owner.userId, true);
    expect(home.profile.details?.allowedAlbumPermission).toBe(false);
  });

  it('lists the people who may view it, and updates the list when their access changes', async () => {
    const { services } = await openTestHome();
    const { controller: settings, uncover } = openController(() => new AlbumSettingsController(services));
    // The list arrives asynchronously, so wait for it before changing anything.
    await expect.poll(() => settings.allowedPeople.items).toEqual([owner.userId]);

    await setOwnAlbumAccess(services, owner.userId, false);
    // The settings page counts as covered while access changes elsewhere. The removal must be
    // visible as soon as it is uncovered, so the next check doesn't poll.
    uncover();
    expect(settings.allowedPeople.items).toEqual([]);

    await setOwnAlbumAccess(services, owner.userId, true);
    await expect.poll(() => settings.allowedPeople.items).toEqual([owner.userId]);
  });
});

describe('the list of people who may view the user’s private album', () => {
  it.each([
    ['loses a person when the user ends their access', { refusesChanges: false, listed: [] }],
    [
      'keeps a person if the server refuses to end their access',
      { refusesChanges: true, listed: [owner.userId] },
    ],
  ])('%s', async (_, { refusesChanges, listed }) => {
    const { services, server } = await openTestHome();
    const { controller: settings } = openController(() => new AlbumSettingsController(services));
    await expect.poll(() => settings.allowedPeople.items).toEqual([owner.userId]);
    // Set only after the list has loaded, so that the refusal concerns the `revoke` call.
    server.refusesChanges = refusesChanges;
    await settings.revoke(owner.userId);
    expect(settings.allowedPeople.items).toEqual(listed);
  });
});
