import { randomUUID } from 'node:crypto';
import type { JsonObject } from '@bufbuild/protobuf';
import { CmdType } from '@/api/schema/gen/im/v1/im_pb';
import { ClubStatus } from '@/api/schema/gen/search/v1/search_pb';
import { isSystemAccount, systemAccounts } from '@/im/client/systemAccounts';
import { imUidOf } from '../accounts/users';
import type { Backend } from '../backend';
import { minute, second } from '../clock';
import { type BanKind, banTypes } from '../moderation/bans';
import { placeVerdict, reviewKinds } from '../moderation/reviews';
import { follow } from '../people/follow';
import { likePost } from '../posts/likePost';
import { HttpError, type HttpRequest, readJson, sendJson } from '../web/http';

const help = `Levers of the stand-in back end, for tests and for people. Send a JSON object with POST:

  curl ADDRESS/say -d '{"from": 1003, "to": 1001, "text": "Hello"}'

  review        {kind: picture|face|post|place|correction|report, id, approved}   decides about something that waits
  review-after  {seconds}                 approves by itself after so long; null leaves it to people
  ban           {userId, kind: account|post|comment|im|profile, reason, minutes}   without minutes for good
  unban         {userId, kind}
  expire        {userId}                  ends the user's sessions
  say           {from, to, text}          lets user "from" write a chat message to user "to"; or instead of
                                          text any content: {type: 16, location: {...}}; "to" may name a group,
                                          and "from" an account of the house: "quon-30"
  group         {name, members}           makes a group of these users and answers with its id
  visit         {from, to, byPin}         lets "from" look at the homepage of "to"
  follow        {from, to}                lets "from" follow "to"
  like          {from, post}              lets "from" like a post
  offline       {place}                   takes a place off the map
  sparks        {userId, amount}          gives Sparks, or takes them when negative
  member        {userId, months}          gives a membership
  end           {userId, what: sparkle|membership}   ends it at once
  more-messages {from, to, count}         repeats what the two have said, for a chat of years
  bots          {on}                      whether the people of the seed data answer chat messages
  more-posts    {count}                   copies of the posts that are there, for a feed without end
  fault         {path, userId, code, message, delay, count}   makes somebody's calls, or everybody's, fail
                                          (gRPC status code) or wait (ms);
                                          path: "/feed.v1.Post/LikePost" or a beginning of it
  no-faults     {}
  release       {version, changelog, url, isForce}    the app's newest version

or read with GET, as in curl ADDRESS/people, above all to learn the ids:

  people, posts, places, groups           ids, and names or words
  reviews, reports                        what waits, what was reported
  sms                                     codes on their way to phones
`;

type Body = Record<string, unknown>;

/** Reached at http://QUON_STORE/control. */
export async function control({ backend, request, response, path }: HttpRequest): Promise<void> {
  if (!path) {
    const address = `http://${request.headers.host}/control`;
    const type = 'text/plain; charset=utf-8';
    response.writeHead(200, { 'content-type': type }).end(help.replaceAll('ADDRESS', address));
    return;
  }
  const levers = request.method === 'POST' ? orders : questions;
  const lever = Object.hasOwn(levers, path) ? levers[path] : undefined;
  if (!lever)
    throw new HttpError(404, `There is no lever "${path}" for ${request.method}: /control lists them`);
  const body = request.method === 'POST' ? await readJson(request) : {};
  checkPeople(backend, body);
  sendJson(response, lever(backend, body) ?? {});
}

const questions: Record<string, (backend: Backend, body: Body) => unknown> = {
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

const orders: Record<string, (backend: Backend, body: Body) => unknown> = {
  review({ reviews }, body) {
    const kind = oneOf(body, 'kind', reviewKinds);
    reviews.decide(kind, String(body.id), body.approved !== false);
  },

  'review-after'({ reviews }, { seconds }) {
    reviews.approveAfter = typeof seconds === 'number' ? seconds * second : undefined;
  },

  ban({ bans, messenger, now }, body) {
    const userId = number(body, 'userId');
    const kind = oneOf<BanKind>(body, 'kind', banKinds);
    const reason = typeof body.reason === 'string' ? body.reason : '';
    const until = typeof body.minutes === 'number' ? now() + body.minutes * minute : undefined;
    bans.set(userId, kind, { reason, until });
    if (kind === 'account') messenger.command(userId, CmdType.Block, { reason });
    else messenger.command(userId, CmdType.SyncBanInfo);
  },

  unban({ bans, messenger }, body) {
    const userId = number(body, 'userId');
    bans.set(userId, oneOf<BanKind>(body, 'kind', banKinds), undefined);
    messenger.command(userId, CmdType.SyncBanInfo);
  },

  expire({ sessions, messenger }, body) {
    sessions.endAll(number(body, 'userId'));
    messenger.disconnectStrangers();
  },

  say({ messenger }, body) {
    const content = (body.content ?? { type: 11, text: { content: String(body.text) } }) as JsonObject;
    if (typeof body.from === 'string' && isSystemAccount(body.from))
      return messenger.write(body.from, number(body, 'to'), { zh: content, en: content });
    const channel = typeof body.to === 'string' ? body.to : imUidOf(number(body, 'to'));
    return messenger.sendAs(imUidOf(number(body, 'from')), channel, content);
  },

  visit(backend, body) {
    backend.visits.record(number(body, 'from'), number(body, 'to'), body.byPin === true);
  },

  follow(backend, body) {
    follow(backend, number(body, 'from'), number(body, 'to'));
  },

  like(backend, body) {
    likePost(backend, number(body, 'from'), number(body, 'post'));
  },

  offline({ clubs, messenger }, body) {
    const id = number(body, 'place');
    if (!clubs.get(id)) throw new HttpError(404, `There is no place ${id}`);
    const club = clubs.all.patch(id, { status: ClubStatus.OFFLINE });
    messenger.write(systemAccounts.reviews, club.owner, placeVerdict(club, false));
  },

  sparks({ balances, messenger }, body) {
    const [userId, amount] = [number(body, 'userId'), number(body, 'amount')];
    if (!balances.move(userId, amount, { zh: '系统调整', en: 'Adjustment' }))
      throw new HttpError(409, 'Not enough Sparks');
    messenger.command(userId, CmdType.PayCoin);
  },

  member({ memberships, messenger }, body) {
    const userId = number(body, 'userId');
    memberships.extend(userId, number(body, 'months'), 1, 'gift');
    messenger.command(userId, CmdType.PayMember);
  },

  end({ sparkles, memberships, messenger }, body) {
    const userId = number(body, 'userId');
    if (oneOf(body, 'what', ['sparkle', 'membership']) === 'sparkle') sparkles.end(userId);
    else {
      // Phones hear only of payments, and ask again.
      memberships.end(userId);
      messenger.command(userId, CmdType.PayMember);
    }
  },

  'more-messages'({ messenger, now }, body) {
    const [one, other] = [imUidOf(number(body, 'from')), imUidOf(number(body, 'to'))];
    const { chats } = messenger;
    const said = [...chats.log.in(chats.roomOf(one, other))];
    const since = said.at(-1)?.time ?? 0;
    const count = number(body, 'count');
    for (let n = 1; n <= count && said.length > 0; n++) {
      const { from, to, content } = said[n % said.length]!;
      const time = Math.floor(since + ((now() / second - since) * n) / count);
      chats.post(from, { to, content, clientMsgNo: randomUUID(), time });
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

  'more-posts'({ posts, now }, body) {
    const originals = posts.newest().filter((post) => !post.sourceId);
    const since = originals[0]?.at ?? 0;
    const count = number(body, 'count');
    for (let n = 1; n <= count && originals.length > 0; n++) {
      const { id, at, ...post } = originals[n % originals.length]!;
      posts.publish(post, since + ((now() - since) * n) / count);
    }
  },

  fault({ faults }, body) {
    if (typeof body.path !== 'string') throw new HttpError(400, '"path" is missing');
    const optional = (name: string) => (body[name] === undefined ? undefined : number(body, name));
    const message = typeof body.message === 'string' ? body.message : undefined;
    faults.add({
      path: body.path,
      message,
      userId: optional('userId'),
      code: optional('code'),
      delay: optional('delay'),
      count: optional('count'),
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

const banKinds: BanKind[] = ['account', ...(Object.keys(banTypes) as BanKind[])];

function number(body: Body, name: string): number {
  const value = body[name];
  if (typeof value !== 'number' || !Number.isFinite(value))
    throw new HttpError(400, `"${name}" must be a number`);
  return value;
}

/** Every lever names people in the same fields. */
function checkPeople({ users }: Backend, { userId, from, to, members }: Body): void {
  const stranger = [userId, from, to, members].flat().find((id) => typeof id === 'number' && !users.get(id));
  if (stranger !== undefined) throw new HttpError(404, `Nobody has the number ${stranger}`);
}

function oneOf<T extends string>(body: Body, name: string, choices: readonly T[]): T {
  const choice = choices.find((candidate) => candidate === body[name]);
  if (!choice) throw new HttpError(400, `"${name}" must be one of: ${choices.join(', ')}`);
  return choice;
}
