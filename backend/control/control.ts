import { randomUUID } from 'node:crypto';
import type { JsonObject } from '@bufbuild/protobuf';
import { CmdType } from '@/api/schema/gen/im/v1/im_pb';
import { ClubStatus } from '@/api/schema/gen/search/v1/search_pb';
import { isSystemAccount, systemAccounts } from '@/im/client/systemAccounts';
import { imUidOf } from '../accounts/users';
import type { Backend } from '../backend';
import { minute, second } from '../clock';
import { textContent } from '../im/textContent';
import { banKinds } from '../moderation/bans';
import { placeReviewNotice, reviewKinds } from '../moderation/reviews';
import { follow } from '../people/follow';
import { likePost } from '../posts/likePost';
import { HttpError, type HttpRequest, readJson, sendJson } from '../web/http';
import { helpText } from './helpText';

type Body = Record<string, unknown>;

/** Handles requests to http://QUON_STORE/control. */
export async function control({ backend, request, response, path }: HttpRequest): Promise<void> {
  if (!path) {
    const type = 'text/plain; charset=utf-8';
    response.writeHead(200, { 'content-type': type }).end(helpText(`http://${request.headers.host}/control`));
    return;
  }
  const controls = request.method === 'POST' ? commands : lists;
  const run = Object.hasOwn(controls, path) ? controls[path] : undefined;
  if (!run)
    throw new HttpError(
      404,
      `There is no control "${path}" for ${request.method}. Open /control to see all of them.`,
    );
  const body = request.method === 'POST' ? await readJson(request) : {};
  checkUsers(backend, body);
  sendJson(response, run(backend, body) ?? {});
}

const lists: Record<string, (backend: Backend, body: Body) => unknown> = {
  sms: ({ smsCodes }) => smsCodes.latest(),
  reviews: ({ reviews }) => reviews.list(),
  reports: ({ reports }) => reports.list(),
  people: ({ users }) => [...users.all.values()].map(({ id, profile }) => `${id} ${profile.nickname}`),
  posts: ({ posts, users }) =>
    posts
      .newest()
      .map(({ id, author, content }) => `${id} ${users.get(author)?.profile.nickname}: ${content}`),
  places: ({ clubs }) => [...clubs.all.values()].map(({ id, name }) => `${id} ${name}`),
  groups: ({ messenger }) => messenger.chats.groups.all(),
};

const commands: Record<string, (backend: Backend, body: Body) => unknown> = {
  review({ reviews }, body) {
    const kind = readChoice(body, 'kind', reviewKinds);
    reviews.decide(kind, String(body.id), body.approved !== false);
  },

  'review-after'({ reviews }, { seconds }) {
    reviews.approveAfterMs = typeof seconds === 'number' ? seconds * second : undefined;
  },

  ban({ bans, messenger, now }, body) {
    const userId = readNumber(body, 'userId');
    const kind = readChoice(body, 'kind', banKinds);
    const reason = typeof body.reason === 'string' ? body.reason : '';
    const until = typeof body.minutes === 'number' ? now() + body.minutes * minute : undefined;
    bans.set(userId, kind, { reason, until });
    if (kind === 'account') messenger.command(userId, CmdType.Block, { reason });
    else messenger.command(userId, CmdType.SyncBanInfo);
  },

  unban({ bans, messenger }, body) {
    const userId = readNumber(body, 'userId');
    bans.set(userId, readChoice(body, 'kind', banKinds), undefined);
    messenger.command(userId, CmdType.SyncBanInfo);
  },

  expire({ sessions, messenger }, body) {
    sessions.endAll(readNumber(body, 'userId'));
    messenger.disconnectLoggedOut();
  },

  say({ messenger }, body) {
    const content = (body.content ?? textContent(String(body.text))) as JsonObject;
    if (typeof body.from === 'string' && isSystemAccount(body.from))
      return messenger.sendSystemMessage(body.from, readNumber(body, 'to'), { zh: content, en: content });
    const channel = typeof body.to === 'string' ? body.to : imUidOf(readNumber(body, 'to'));
    return messenger.sendAs(imUidOf(readNumber(body, 'from')), channel, content);
  },

  visit(backend, body) {
    backend.visits.record(readNumber(body, 'from'), readNumber(body, 'to'), body.byPin === true);
  },

  follow(backend, body) {
    follow(backend, readNumber(body, 'from'), readNumber(body, 'to'));
  },

  like(backend, body) {
    likePost(backend, readNumber(body, 'from'), readNumber(body, 'post'));
  },

  offline({ clubs, messenger }, body) {
    const id = readNumber(body, 'place');
    if (!clubs.get(id)) throw new HttpError(404, `There is no place ${id}`);
    const club = clubs.all.patch(id, { status: ClubStatus.OFFLINE });
    messenger.sendSystemMessage(systemAccounts.reviews, club.owner, placeReviewNotice(club, false));
  },

  sparks({ balances, messenger }, body) {
    const [userId, amount] = [readNumber(body, 'userId'), readNumber(body, 'amount')];
    if (!balances.change(userId, amount, { zh: '系统调整', en: 'Adjustment' }))
      throw new HttpError(409, 'Not enough Sparks');
    messenger.command(userId, CmdType.PayCoin);
  },

  member({ memberships, messenger }, body) {
    const userId = readNumber(body, 'userId');
    memberships.extend(userId, readNumber(body, 'months'), 1, 'gift');
    messenger.command(userId, CmdType.PayMember);
  },

  end({ sparkles, memberships, messenger }, body) {
    const userId = readNumber(body, 'userId');
    if (readChoice(body, 'what', ['sparkle', 'membership']) === 'sparkle') sparkles.end(userId);
    else {
      memberships.end(userId);
      // Makes the app reload the membership. There is no separate command for its end.
      messenger.command(userId, CmdType.PayMember);
    }
  },

  /** Repeats the messages of a chat. The copies are spread evenly over the time since its last message. */
  'more-messages'({ messenger, now }, body) {
    const [one, other] = [imUidOf(readNumber(body, 'from')), imUidOf(readNumber(body, 'to'))];
    const { chats } = messenger;
    const originals = [...chats.log.messagesIn(chats.roomOf(one, other))];
    const since = originals.at(-1)?.time ?? 0;
    const count = readNumber(body, 'count');
    for (let n = 1; n <= count && originals.length > 0; n++) {
      const { from, to, content } = originals[n % originals.length]!;
      const time = Math.floor(since + ((now() / second - since) * n) / count);
      chats.sendUnchecked(from, { to, content, clientMsgNo: randomUUID(), time });
    }
  },

  /** Creates users who write to a user. Each chat is a minute older than the one before it. */
  'more-chats'({ users, messenger, now }, body) {
    const to = imUidOf(readNumber(body, 'to'));
    const [count, messages] = [readNumber(body, 'count'), readNumber(body, 'messages')];
    for (let chat = 1; chat <= count; chat++) {
      const { id } = users.create(now(), { profileComplete: true });
      users.patchProfile(id, { nickname: `用户${chat}` });
      const time = Math.floor((now() - chat * minute) / second);
      for (let n = 1; n <= messages; n++) {
        const content = JSON.stringify(textContent(`第${n}条消息`));
        messenger.chats.sendUnchecked(imUidOf(id), { to, content, clientMsgNo: randomUUID(), time });
      }
    }
  },

  group({ messenger }, { name, members }) {
    if (!Array.isArray(members)) throw new HttpError(400, '"members" must be a list');
    const id = `group-${randomUUID()}`;
    messenger.chats.groups.put({
      id,
      name: String(name),
      logo: '',
      members: members.map(imUidOf),
    });
    return { id };
  },

  bots({ messenger }, { on }) {
    messenger.bots.isOn = on === true;
  },

  /** Publishes copies of existing posts, spread evenly over the time since the latest post. */
  'more-posts'({ posts, now }, body) {
    const originals = posts.newest().filter((post) => !post.sourceId);
    const since = originals[0]?.at ?? 0;
    const count = readNumber(body, 'count');
    for (let n = 1; n <= count && originals.length > 0; n++) {
      const { id, at, ...post } = originals[n % originals.length]!;
      posts.publish(post, since + ((now() - since) * n) / count);
    }
  },

  fault({ faults }, body) {
    if (typeof body.path !== 'string') throw new HttpError(400, '"path" is missing');
    const readOptional = (name: string) => (body[name] === undefined ? undefined : readNumber(body, name));
    const message = typeof body.message === 'string' ? body.message : undefined;
    faults.add({
      path: body.path,
      message,
      userId: readOptional('userId'),
      code: readOptional('code'),
      delayMs: readOptional('delay'),
      count: readOptional('count'),
    });
  },

  'no-faults'({ faults }) {
    faults.clear();
  },

  release({ releases }, { version, changelog, url, isForce }) {
    const texts = Object.entries({ version, changelog, url }).filter(([, text]) => typeof text === 'string');
    return releases.setLatest({ ...Object.fromEntries(texts), isForce: isForce === true });
  },
};

function readNumber(body: Body, name: string): number {
  const value = body[name];
  if (typeof value !== 'number' || !Number.isFinite(value))
    throw new HttpError(400, `"${name}" must be a number`);
  return value;
}

/**
 * Throws an error if one of the users in a request doesn't exist. All controls use the same field names for users.
 */
function checkUsers({ users }: Backend, { userId, from, to, members }: Body): void {
  const unknownId = [userId, from, to, members].flat().find((id) => typeof id === 'number' && !users.get(id));
  if (unknownId !== undefined) throw new HttpError(404, `There is no user ${unknownId}`);
}

function readChoice<T extends string>(body: Body, name: string, choices: readonly T[]): T {
  const choice = choices.find((candidate) => candidate === body[name]);
  if (!choice) throw new HttpError(400, `"${name}" must be one of: ${choices.join(', ')}`);
  return choice;
}
