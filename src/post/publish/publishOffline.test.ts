import { reaction } from 'mobx';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { t } from '@/app/texts/texts';
import { AppWorld } from '@/test/testWorld';
import { overlay } from '@/ui_kit/feedback/overlay';
import { MediaCompressor } from './MediaCompressor';
import { PostDraft } from './PostDraft';
import { publishPost } from './postSubmission';

let world: AppWorld;
beforeEach(async () => {
  // Most errors are shown only to users who have just tapped something.
  vi.stubGlobal('navigator', { userActivation: { isActive: true } });
  world = await AppWorld.start();
});
afterEach(async () => {
  vi.unstubAllGlobals();
  await world.end();
});

it('publishing a post without a network shows a single message, which says that the post is a draft', async () => {
  const { services, network } = await world.openApp(world.person('安'));
  // The app reports each outage only once. After a successful call, the next failure is a new outage.
  await services.bans.refresh();
  network.fault = 'offline';
  const toasts: string[] = [];
  const stopRecording = reaction(
    () => overlay.toast?.text,
    (text) => text && toasts.push(text),
  );
  const draft = new PostDraft();
  draft.input.reset('晚安');
  await publishPost(services, draft.snapshot, new MediaCompressor(services));
  stopRecording();
  expect(toasts).toEqual([t('postKeptAsDraft')]);
});
