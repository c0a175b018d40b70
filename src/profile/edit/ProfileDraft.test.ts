/*
 * Checks which value wins when a restored draft, a newer edit and the server's profile disagree
 * about one field.
 */
import { create } from '@bufbuild/protobuf';
import { expect, it } from 'vitest';
import { GetInfoReplySchema } from '@/api/schema/gen/user/v1/user_pb';
import { ProfileDraft } from './ProfileDraft';

it.each([
  [
    'keeps a field that the user has edited since the editor was opened',
    { intro: '新的' },
    { intro: '新的' },
  ],
  ['drops a field that was changed on another device', {}, {}],
])('restoring a profile draft %s', (_, editsSinceOpening, expected) => {
  const draft = new ProfileDraft();
  draft.edit(editsSinceOpening);
  draft.restore({ intro: '写到一半', before: { intro: '旧的' } });
  // This intro differs from the draft's `before`, so the restored text is dropped unless `edit`
  // has already taken the field out of the comparison.
  draft.setServerProfile(create(GetInfoReplySchema, { intro: '在另一部手机上写的' }));
  expect(draft.changes).toEqual(expected);
});
