import { expect, it } from 'vitest';
import { control, newUser } from '../support/backEnd';
import { openLink } from '../support/openLink';
import { signedInPhone } from '../support/signIn';
import { filmFace } from './filmFace';

interface Problems {
  /** The first request for a file with a matching URL fails. */
  failingFile?: RegExp;
  /** The names of browser features that this phone doesn't have. */
  missingFeatures?: string[];
}

/** Opens the face verification in front of a camera that shows this video, and starts it. */
async function startVerification(cameraVideo: string, { failingFile, missingFeatures }: Problems = {}) {
  const user = await newUser({ isFace: true });
  const { page, restart } = await signedInPhone(
    { language: 'en', permissions: ['camera'], cameraVideo },
    user,
  );
  if (missingFeatures) {
    await page.addInitScript((names) => {
      for (const name of names) Reflect.deleteProperty(globalThis, name);
    }, missingFeatures);
    await restart();
    await page.getByTestId('main').waitFor();
  }
  if (failingFile) await page.context().route(failingFile, (request) => request.abort(), { times: 1 });
  await openLink(page, '/me_verify_face');
  const start = page.getByRole('button', { name: 'I am ready' });
  await start.click();
  await page.getByText('Agree to Terms First').waitFor();
  await page.getByRole('checkbox').click();
  await start.click();
  await page.getByRole('button', { name: 'Tap to Enable Permissions' }).click();
  return { page, user };
}

it('the face verification succeeds after the user has nodded and a reviewer has agreed', async () => {
  const { page, user } = await startVerification(await filmFace('nod', { nod: 15 }), {
    // The first download of this model file fails, so the app must repeat it.
    failingFile: /facemesh.*\.bin/,
  });
  await page.getByText('Keep Face in Frame').waitFor();
  await page.getByRole('button', { name: 'Submit' }).click();
  await page.getByText('Under Review').waitFor();

  const review = (approved: boolean) => control('review', { kind: 'face', id: user.userId, approved });
  // The page must also show decisions that are made while another page covers it.
  await openLink(page, '/me_setting_about');
  await page.getByTestId('verify_face').waitFor({ state: 'hidden' });
  await review(false);
  await page.goBack();
  await page.getByText('Verification failed. Try again').waitFor();
  await review(true);
  await page.getByText('Verified', { exact: true }).waitFor();
});

it('a user can verify their face in browsers without ImageCapture and MediaStreamTrackProcessor', async () => {
  const { page } = await startVerification(await filmFace('nod-in-video', { nod: 15 }), {
    missingFeatures: ['MediaStreamTrackProcessor', 'ImageCapture'],
  });
  await page.getByRole('button', { name: 'Submit' }).click();
  await page.getByText('Under Review').waitFor();
});

it.each([
  ['a face that holds still', {}],
  ['a photo that is moved up and down', { move: 100 }],
  ['two people in the picture', { nod: 15, people: 2 }],
])('face verification rejects %s', async (_, scene) => {
  const { page } = await startVerification(await filmFace(`rejected-${Object.keys(scene)}`, scene));
  await page.getByText('Face not Detected').waitFor();
  await page.getByRole('button', { name: 'Retry' }).click();
  await page.getByText('Keep Face in Frame').waitFor();
  await page.getByText('Face not Detected').waitFor();
  await page.getByRole('button', { name: 'Cancel' }).click();
  await expect.poll(() => page.getByRole('button', { name: 'I am ready' }).isVisible()).toBe(true);
});
