/*
 * Lets tests and developers steer the simulated back end over HTTP and look into its state. An
 * empty path gives the help text, a POST runs an entry of `commands`, and other methods read an
 * entry of `lists`. Both tables are searched with `findControl`, which answers an unknown name
 * with a 404. A command takes its arguments from a `RequestBody` and changes the stores of the
 * `Backend`; some then send the user a command through `messenger`, after the change, so that an
 * app that reloads finds the new state.
 */
import { randomUUID } from 'node:crypto';
import type { JsonObject } from '@bufbuild/protobuf';
import { isSystemAccount, systemAccounts } from '@/api/client/systemAccounts';
import { CmdType } from '@/api/schema/gen/im/v1/im_pb';
import { ClubStatus } from '@/api/schema/gen/search/v1/search_pb';
import { imUidOf } from '../accounts/users';
import type { Backend } from '../backend';
import { MINUTE, SECOND } from '../clock';
import { textContent } from '../im/textContent';
import { banKinds } from '../moderation/bans';
import { placeReviewNotice, reviewKinds } from '../moderation/reviews';
import { follow } from '../people/follow';
import { likePost } from '../posts/likePost';
import { HttpError, type HttpRequest, readJson, sendJson } from '../web/http';
import { addChats, addMessages, addPosts } from './bulkData';
import { helpText } from './helpText';
import { RequestBody } from './RequestBody';

/** Handles requests to http://QUON_STORE/control. */
export async function control({ backend, request, response, path }: HttpRequest): Promise<void> {
  if (!path) {
    const text = helpText(`http://${request.headers.host}/control`);
    // The host comes from the request, so the examples in the help text use the address that the
    // client has just reached.
    response.writeHead(200, { 'content-type': 'text/plain; charset=utf-8' }).end(text);
  } else if (request.method === 'POST') {
    // The name is looked up before the body is read, so an unknown control gives a 404 whatever
    // the body contains.
    const run = findControl(commands, path, 'POST');
    const body = new RequestBody(await readJson(request), backend.users);
    // Many commands return nothing; they are answered with an empty object, so the response is
    // still JSON.
    sendJson(response, run(backend, body) ?? {});
  } else {
    const list = findControl(lists, path, 'GET');
    sendJson(response, list(backend));
  }
}

/**
 * Only own properties count. Without `hasOwn`, a path such as "constructor" would find a function
 * inherited from `Object.prototype` and run it.
 */
function findControl<T>(controls: Record<string, T>, name: string, method: string): T {
  const found = Object.hasOwn(controls, name) ? controls[name] : undefined;
  if (found) return found;
  throw new HttpError(404, `There is no control "${name}" for ${method}. Open /control to see all of them.`);
}

const lists: Record<string, (backend: Backend) => unknown> = {
  sms: ({ smsCodes }) => smsCodes.latest(),
  reviews: ({ reviews }) => reviews.list(),
  reports: ({ reports }) => reports.list(),
  people: ({ users }) => [...users.all.values()].map(({ id, profile }) => `${id} ${profile.nickname}`),
  // The optional chaining keeps one post with an unknown author from making the whole list fail.
  posts: ({ posts, users }) =>
    posts
      .newest()
      .map(({ id, author, content }) => `${id} ${users.get(author)?.profile.nickname}: ${content}`),
  places: ({ places }) => [...places.all.values()].map(({ id, name }) => `${id} ${name}`),
  groups: ({ messenger }) => messenger.chats.groups.all(),
};

/** See helpText.ts for what each control does. */
const commands: Record<string, (backend: Backend, body: RequestBody) => unknown> = {
  review({ reviews }, body) {
    const kind = body.readChoice('kind', reviewKinds);
    // Only the boolean false rejects. If `approved` is missing, the item is approved.
    const isRejected = body.get('approved') === false;
    reviews.decide(kind, String(body.get('id')), !isRejected);
  },

  'review-after'({ reviews }, body) {
    const seconds = body.readOptionalNumber('seconds');
    // A missing number must stay undefined, since multiplying it would give NaN. With 30 seconds
    // the value is 30 * SECOND, and 0 stays 0, which differs from undefined.
    reviews.approveAfterMs = seconds === undefined ? undefined : seconds * SECOND;
  },

  ban({ bans, messenger, now }, body) {
    const userId = body.readUserId('userId');
    const kind = body.readChoice('kind', banKinds);
    const reason = body.readOptionalText('reason') ?? '';
    const minutes = body.readOptionalNumber('minutes');
    // An undefined `until` makes the ban permanent. With 5 minutes, it ends at now() + 5 * MINUTE,
    // by the clock of the back end.
    bans.set(userId, kind, { reason, until: minutes === undefined ? undefined : now() + minutes * MINUTE });
    // An account ban has its own command, which carries the reason. The other kinds send
    // `SyncBanInfo` without any data.
    if (kind === 'account') messenger.command(userId, CmdType.Block, { reason });
    else messenger.command(userId, CmdType.SyncBanInfo);
  },

  unban({ bans, messenger }, body) {
    const userId = body.readUserId('userId');
    bans.set(userId, body.readChoice('kind', banKinds), undefined);
    messenger.command(userId, CmdType.SyncBanInfo);
  },

  expire({ sessions, messenger }, body) {
    // The sessions have to end first, because the next call disconnects those who are logged out
    // by then.
    sessions.endAll(body.readUserId('userId'));
    messenger.disconnectLoggedOut();
  },

  say({ messenger }, body) {
    // `content` wins over `text`, which is read only if `content` is missing or null.
    const content = (body.get('content') ?? textContent(body.readText('text'))) as JsonObject;
    const from = body.get('from');
    // Messages from system accounts need a version in each language.
    if (typeof from === 'string' && isSystemAccount(from))
      return messenger.sendSystemMessage(from, body.readUserId('to'), { zh: content, en: content });
    // The receiver is a user, or a group, whose id is a string.
    const to = body.get('to');
    // A string is used unchanged as the id of the channel, while a user id is first converted with
    // `imUidOf`.
    const channelId = typeof to === 'string' ? to : imUidOf(body.readUserId('to'));
    return messenger.sendAs(imUidOf(body.readUserId('from')), channelId, content);
  },

  visit({ visits }, body) {
    visits.record(body.readUserId('from'), body.readUserId('to'), body.isTrue('byPin'));
  },

  follow(backend, body) {
    follow(backend, body.readUserId('from'), body.readUserId('to'));
  },

  like(backend, body) {
    likePost(backend, body.readUserId('from'), body.readNumber('post'));
  },

  group({ messenger }, body) {
    // The random part keeps the ids of groups apart. The id is returned because `say` needs it as
    // `to`.
    const id = `group-${randomUUID()}`;
    const members = body.readUserIds('members').map(imUidOf);
    messenger.chats.groups.put({ id, name: body.readText('name'), logo: '', members });
    return { id };
  },

  bots({ messenger }, body) {
    messenger.bots.isOn = body.isTrue('on');
  },

  sparks({ balances, messenger }, body) {
    const userId = body.readUserId('userId');
    const titles = { zh: '系统调整', en: 'Adjustment' };
    // A change that is refused ends here with a 409, so `PayCoin` is sent only after the balance
    // has changed.
    if (!balances.change(userId, body.readNumber('amount'), titles))
      throw new HttpError(409, 'Not enough Sparks');
    messenger.command(userId, CmdType.PayCoin);
  },

  member({ memberships, messenger }, body) {
    const userId = body.readUserId('userId');
    memberships.extend(userId, { months: body.readNumber('months'), level: 1, product: 'gift' });
    messenger.command(userId, CmdType.PayMember);
  },

  end({ sparkles, memberships, messenger }, body) {
    const userId = body.readUserId('userId');
    // Ending a Sparkle sends no command, so this branch returns before the one for memberships.
    if (body.readChoice('what', ['sparkle', 'membership']) === 'sparkle') {
      sparkles.end(userId);
      return;
    }
    memberships.end(userId);
    // This command makes the app reload the membership, whether it has started or ended.
    messenger.command(userId, CmdType.PayMember);
  },

  'more-messages'(backend, body) {
    addMessages(backend, body.readUserId('from'), body.readUserId('to'), body.readNumber('count'));
  },

  'more-chats'(backend, body) {
    addChats(backend, body.readUserId('to'), body.readNumber('count'), body.readNumber('messages'));
  },

  'more-posts'(backend, body) {
    addPosts(backend, body.readNumber('count'));
  },

  offline({ places, messenger }, body) {
    const id = body.readNumber('place');
    // Checked before the patch, so that an unknown id gives a 404 and neither changes a place nor
    // sends a message.
    if (!places.get(id)) throw new HttpError(404, `There is no place ${id}`);
    const place = places.all.patch(id, { status: ClubStatus.OFFLINE });
    messenger.sendSystemMessage(systemAccounts.reviews, place.owner, placeReviewNotice(place, false));
  },

  release({ releases }, body) {
    const { version, changelog, url } = releases.latest();
    // Omitted texts keep the values of the latest release, but `isForce` isn't carried over: each
    // request has to set it again.
    return releases.setLatest({
      version: body.readOptionalText('version') ?? version,
      changelog: body.readOptionalText('changelog') ?? changelog,
      url: body.readOptionalText('url') ?? url,
      isForce: body.isTrue('isForce'),
    });
  },

  fault({ faults }, body) {
    // The body calls the delay `delay`, in milliseconds. Optional fields that are left out widen
    // the fault: without `userId` it affects all callers, and without `count` it stays until
    // `no-faults`.
    faults.add({
      path: body.readText('path'),
      userId: body.readOptionalUserId('userId'),
      code: body.readOptionalNumber('code'),
      message: body.readOptionalText('message'),
      delayMs: body.readOptionalNumber('delay'),
      count: body.readOptionalNumber('count'),
    });
  },

  'no-faults'({ faults }) {
    faults.clear();
  },
};
