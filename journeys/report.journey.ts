/*
 * Drives the app through reporting a post, from the post's menu to the filled form, and then
 * either on to the server or into an attempt to leave. Each test starts with writeReport, which
 * creates its own post and stops just before submitting. The tests continue with the locators and
 * actions that it returns. What the server received is read back with fetchControlList and matched
 * by the id of the new post.
 */
import { describe, expect, it } from 'vitest';
import zh from '@/app/texts/zh.json';
import { fetchControlList } from './support/backEnd';
import { choosePicture } from './support/choosePicture';
import { expectVisible } from './support/expectVisible';
import { openLink } from './support/openLink';
import { newPost } from './support/posts';
import { signedInPhone } from './support/signIn';

describe('the form to report a post', () => {
  const description = '这是我的照片';
  /** This reason needs a screenshot. */
  const reason = zh.reportReasonPortrait;

  // Leaves the form open with the reason chosen and the description typed, but without a picture.
  // The tests depend on that state: the first submits at once, the others try to leave.
  async function writeReport() {
    const { postId } = await newPost('转发此条领十倍好运');
    const phone = await signedInPhone();
    const { page } = phone;
    await openLink(page, `quonapp://post?id=${postId}`);
    const post = page.getByTestId('post_image');
    await post.getByRole('button', { name: zh.more }).first().tap();
    await page.getByTestId('action_sheet').getByText(zh.reportPost).tap();
    await page.getByText(reason).tap();
    const form = page.getByTestId('report_form');
    await form.getByRole('textbox').fill(description);
    return {
      ...phone,
      postId,
      post,
      form,
      submit: () => form.getByRole('button', { name: zh.submit }).tap(),
      /** Chooses a picture, and waits for the album, where the user has to confirm it. */
      async pickScreenshot() {
        await form.getByRole('button', { name: zh.uploadImages }).tap();
        await choosePicture(page, { width: 900, height: 1600 });
        // The pattern is anchored at its start only, so the button is still found if its label
        // goes on after this word.
        const doneButton = page.getByRole('button', { name: new RegExp(`^${zh.done}`) });
        await doneButton.waitFor();
        // The button alone doesn't prove that the album has replaced the form, so this also waits
        // until the form is hidden.
        await expect.poll(() => form.isVisible()).toBe(false);
        return { confirm: () => doneButton.tap() };
      },
      async declineToDiscard() {
        const dialog = page.getByTestId('confirm_dialog');
        await dialog.getByRole('button', { name: zh.cancel }).tap();
        await dialog.waitFor({ state: 'detached' });
      },
    };
  }

  it('sends the report to the server together with its screenshot', async () => {
    const { page, postId, post, form, submit, pickScreenshot, screenshot } = await writeReport();
    // No picture is attached yet, so this attempt must end with a request for evidence and not
    // with the confirmation.
    await submit();
    await page.getByText(zh.reportEvidenceNeeded).last().waitFor();
    const album = await pickScreenshot();
    await album.confirm();
    // The second submit must wait until the form counts one picture, or it could run into the same
    // request again.
    await form.getByText(zh.reportEvidenceCount.replace('@x', '1')).waitFor();
    await screenshot('report');
    await submit();
    const confirmation = page.getByTestId('report_done');
    await confirmation.waitFor();
    const reports: { about: string; details: { postId: number } }[] = await fetchControlList('reports');
    // The list isn't limited to this test, so the report is picked by the post's id.
    expect(reports.find(({ details }) => details.postId === postId)).toMatchObject({
      about: 'post',
      details: {
        category: reason,
        opinion: description,
        screenshot: [expect.stringMatching(/^quon-/)],
      },
    });
    await confirmation.getByRole('button', { name: zh.back }).tap();
    await expectVisible(post.getByText('转发此条领十倍好运'));
  });

  it('keeps its text when the user decides not to discard the report', async () => {
    const { page, form, declineToDiscard } = await writeReport();
    // Going back leads from the form to the list of reasons. After the declined dialog that list
    // is still open, so the same reason can be tapped again.
    await page.goBack();
    const closeButton = page.getByTestId('report_reasons').getByRole('button', { name: zh.cancel });
    await closeButton.tap();
    await declineToDiscard();
    await page.getByText(reason).tap();
    expect(await form.getByRole('textbox').inputValue()).toBe(description);
  });

  it('keeps its text when the user declines to discard the report for an incoming deep link', async () => {
    const { page, postId, form, pickScreenshot, declineToDiscard } = await writeReport();
    const album = await pickScreenshot();
    // The link arrives while the album is open and its picture unconfirmed. Declining must keep
    // both the album and the form behind it alive, which is why the picture is confirmed only
    // afterwards.
    await openLink(page, `quonapp://post?id=${postId}&from=banner`);
    await declineToDiscard();
    await album.confirm();
    await form.getByText(zh.reportEvidenceCount.replace('@x', '1')).waitFor();
    expect(await form.getByRole('textbox').inputValue()).toBe(description);
  });
});
