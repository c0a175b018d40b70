/**
 * Builds the plain text page that explains the controls to someone working with curl. The caller
 * passes the address of the controls without a slash at the end, and the text puts it into its two
 * curl examples, one for a POST and one for a GET. All the rest is fixed text, written by hand:
 * nothing derives it from the tables in control.ts or compares the two. Whoever adds, renames or
 * removes a control, or a field that it reads from the body, therefore has to change the matching
 * row here as well.
 */
export function helpText(url: string): string {
  // Spaces and line breaks in this template reach the reader exactly as they stand, so the rows
  // are aligned by hand for a fixed-width font and must not be indented with the code. Braces are
  // plain text unless a dollar sign precedes them: `{...}` is printed as it is, while `${url}/say`
  // becomes the address followed by /say. Curl sends a POST because of `-d`, and the single quotes
  // keep the shell from removing the double quotes of the JSON.
  return `Controls of the simulated back end, for tests and developers. Send a JSON object with POST:

  curl ${url}/say -d '{"from": 1003, "to": 1001, "text": "Hello"}'

Users, posts and places are given by their ids. To find them, open the lists at the end of this page.

Reviews and bans
  review         {kind, id, approved}             approve or reject something that waits for its review
                                                  kind: picture, face, post, place, correction or report
  review-after   {seconds}                        approve everything automatically after this time, or never (null)
  ban            {userId, kind, reason, minutes}  ban a user; without "minutes", the ban is permanent
                                                  kind: account, post, comment, im or profile
  unban          {userId, kind}                   end a ban
  expire         {userId}                         log a user out on all devices

What users do
  say            {from, to, text}                 send a chat message from user "from" to user "to"
                                                  to: also the id of a group
                                                  from: also a system account such as "quon-30"
                 {from, to, content}              send any other content, such as {type: 16, location: {...}}
  visit          {from, to, byPin}                visit the profile of user "to"; byPin: from a pin on the map
  follow         {from, to}                       follow user "to"
  like           {from, post}                     like a post
  group          {name, members}                  create a group chat of these users; returns its id
  bots           {on}                             turn the automatic replies of the demo users on or off

Payments
  sparks         {userId, amount}                 add Sparks, or remove them with a negative amount
  member         {userId, months}                 give a user a membership
  end            {userId, what}                   end a membership or a Sparkle now
                                                  what: membership or sparkle

Large amounts of data
  more-messages  {from, to, count}                repeat the messages of a chat until it has this many more
  more-chats     {to, count, messages}            create this many new users, who each send so many messages to a user
  more-posts     {count}                          publish this many copies of the existing posts

Everything else
  offline        {place}                          take a place off the map
  release        {version, changelog, url, isForce}  publish a new version of the app
  fault          {path, userId, code, message, delay, count}
                                                  make calls fail, or delay them
                                                  path: a method such as "/feed.v1.Post/LikePost", or its beginning
                                                  userId: only calls of this user
                                                  code: the gRPC status code of the error; without it, calls are only slow
                                                  delay: in milliseconds
                                                  count: how many calls are affected; without it, all of them
  no-faults      {}                               remove all faults

Read these lists with GET, as in curl ${url}/people:

  people, posts, places, groups                   ids and names or texts
  reviews                                         everything that waits for a review
  reports                                         what users have reported
  sms                                             login codes that were "sent" to phones
`;
}
