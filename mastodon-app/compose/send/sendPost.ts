import { MastoHttpError, type mastodon } from "masto";
import { canEditPosts, supportsFeature } from "../../core/api/features.ts";
import { isMissing } from "../../core/api/isMissing.ts";
import { LoginRequiredError } from "../../core/api/pageLogin.ts";
import { removeOnce } from "../../core/api/removeOnce.ts";
import { canSchedule } from "../../core/api/scheduling.ts";
import { attempt } from "../../core/util/attempt.ts";
import { isSameValue } from "../../core/util/isSameValue.ts";
import { randomId } from "../../core/util/randomId.ts";
import type { ComposeForm } from "../form/ComposeForm.ts";
import type { OpenTry, Status } from "../form/fields.ts";
import { readPost } from "../form/startForm.ts";
import { findArrived, isSameMinute } from "./findArrived.ts";
import { isSamePost } from "./isEditIn.ts";
import { getLastSent } from "./lastSent.ts";
import { createTry, getEditParams } from "./postParams.ts";
import { type UploadDeps, uploadMedia } from "./uploadMedia.ts";

type Scheduled = mastodon.v1.ScheduledStatus;
export type Sent = Status | Scheduled;

export interface SendDeps extends UploadDeps {
  /** Puts the form on record as it is now, before anything depends on it. */
  keepDraft(): Promise<void>;
}

/** Thrown in place of the next request once the composer has closed. */
export class AbandonedError extends Error {
  override name = "AbandonedError";
}

/** The chosen time came while the media were on their way. The server would publish at once. */
export class TimePassedError extends Error {
  override name = "TimePassedError";
}

/** The server can't keep a post for later. */
export class NoSchedulingError extends Error {
  override name = "NoSchedulingError";
}

const isScheduled = (post: Sent): post is Scheduled => "scheduledAt" in post && Boolean(post.scheduledAt);

/** The server has read the request and wants none of it. */
const isRefusal = (error: unknown) =>
  error instanceof LoginRequiredError ||
  (error instanceof MastoHttpError &&
    error.statusCode >= 400 &&
    error.statusCode < 500 &&
    // A gateway that lost its patience knows nothing of what the server has done.
    error.statusCode !== 408);

/** Refusals that a request without the key would meet as well. */
const isAboutAccount = (error: unknown) =>
  error instanceof LoginRequiredError ||
  (error instanceof MastoHttpError && [401, 429].includes(error.statusCode));

function requireWanted({ isWanted }: SendDeps): void {
  if (!isWanted()) throw new AbandonedError("The composer has closed");
}

/**
 * Sends the form as a new post, so that the server has it once, however many tries that takes. The server knows the
 * post by its key. What a try without an answer has said stays on record: when the form says something else by now,
 * the post that the server already has follows it.
 */
export async function sendPost(form: ComposeForm, deps: SendDeps): Promise<Sent> {
  // Without this question the server would publish it at once.
  if (form.state.scheduledAt && !(await canSchedule(deps.masto)))
    throw new NoSchedulingError("No scheduling");
  await uploadMedia(form, deps);
  requireWanted(deps);
  const { scheduledAt, openTries } = form.state;
  const current = createTry(form.state, { ...form.request, quote: form.activeQuote });
  if (scheduledAt && scheduledAt.getTime() <= Date.now()) {
    // The server may have published it at its time, when only the answer was lost.
    const isTried = openTries.length > 0 && openTries.every((each) => isSameValue(each, current));
    const found = isTried && (await findArrived(form, deps.masto));
    if (found) return found;
    throw new TimePassedError("The time has passed");
  }
  const sent = await createPost(form, current, deps).catch((error: unknown) =>
    findFirstPost(form, deps, error),
  );
  if (sent) {
    const others = form.state.openTries.filter((each) => !isSameValue(each, current));
    if (others.length === 0 || !deps.isWanted()) return sent;

    if (!isScheduled(sent) && canEditPosts() && !needsNewPost(sent, current, others)) {
      return updatePost(form, sent.id, deps);
    }
    await removePost(sent, deps);
  }
  form.change({
    idempotencyKey: randomId(),
    openTries: [],
    firstTryMs: undefined,
    postBefore: undefined,
    // The old uploads belong to the post that is gone.
    mediaAttachments: form.state.mediaAttachments.map((each) =>
      each.fileData || each.file ? { ...each, id: null } : each,
    ),
  });
  await deps.keepDraft();
  requireWanted(deps);
  return sendPost(form, deps);
}

async function createPost(form: ComposeForm, current: OpenTry, deps: SendDeps): Promise<Sent> {
  const { openTries: earlier, firstTryMs } = form.state;
  if (earlier.length === 0 || !firstTryMs) {
    form.change({ firstTryMs: Date.now(), postBefore: getLastSent() });
  }
  const settle = (openTries: readonly OpenTry[]) => {
    form.change({ openTries });
    return deps.keepDraft();
  };
  await settle(earlier.some((each) => isSameValue(each, current)) ? earlier : [...earlier, current]);
  requireWanted(deps);
  const { idempotencyKey } = form.state;
  const startMs = performance.now();
  try {
    return await (earlier.length > 0
      ? postAgain(form, current, deps)
      : postOnce(current, deps, idempotencyKey));
  } catch (error) {
    if (isRefusal(error)) {
      await settle(earlier);
      if (earlier.length > 0 || isAboutAccount(error)) throw error;
      requireWanted(deps);
      return postOnce(current, deps);
    }
    requireWanted(deps);
    // Only an error of the platform itself can mean that the request never went out.
    if (!(error instanceof TypeError) || !(await refusesKeys(deps, idempotencyKey))) {
      requireWanted(deps);
      // It may still be at work on the first request: a second one now could make another post, unless it knows the key.
      const isAtWork = performance.now() - startMs > SLOW_MS;
      if (isAtWork || !remembersKeys(form)) return findOrThrow(form, deps, error);
      return postAgain(form, current, deps);
    }
    await settle([]);
    requireWanted(deps);
    return postOnce(current, deps);
  }
}

/** After so long the line breaks because the server is slow. It remembers a key only once the post is there. */
const SLOW_MS = 5000;
/** Servers forget keys after an hour; some time goes by on the way. */
const KEY_LIFE_MS = 50 * 60_000;

/** Only one software is known to remember keys. Elsewhere, and later, the same request may make a second post. */
const remembersKeys = ({ state }: ComposeForm): boolean =>
  supportsFeature("@mastodon") && Math.abs(Date.now() - (state.firstTryMs ?? 0)) < KEY_LIFE_MS;

async function findOrThrow(form: ComposeForm, deps: SendDeps, error: unknown): Promise<Sent> {
  const found = await findArrived(form, deps.masto).catch(() => null);
  if (!found) throw error;
  return found;
}

async function postAgain(form: ComposeForm, current: OpenTry, deps: SendDeps): Promise<Sent> {
  const found = remembersKeys(form) ? null : await findArrived(form, deps.masto);
  requireWanted(deps);
  return found ?? postOnce(current, deps, form.state.idempotencyKey);
}

/**
 * A key that comes again may find nothing although the post is there: servers miss those that wait for their time, and
 * some break over it. So it is looked for. Gives nothing when it has been deleted.
 */
async function findFirstPost(form: ComposeForm, deps: SendDeps, error: unknown): Promise<Sent | null> {
  const isGone = isMissing(error);
  const isFault = error instanceof MastoHttpError && error.statusCode >= 500;
  if (form.state.openTries.length === 0 || !(isGone || isFault)) throw error;
  requireWanted(deps);
  const found = await findArrived(form, deps.masto).catch(() => {
    throw error;
  });
  if (!found && !isGone) throw error;
  return found;
}

/** The kit's types allow no empty list of media beside a text, which every server takes. */
const asParams = (params: OpenTry["params"]) => params as unknown as mastodon.rest.v1.CreateStatusParams;

const createHeader = (key: string) => ({ requestInit: { headers: { "Idempotency-Key": key } } });

async function postOnce(
  { params }: Pick<OpenTry, "params">,
  { masto }: Pick<SendDeps, "masto">,
  key?: string,
): Promise<Sent> {
  const sent: Sent = await masto.v1.statuses.create(asParams(params), key ? createHeader(key) : undefined);
  // Something on the way may have answered in the server's place.
  if (!sent?.id) throw new Error("The server sent no post");
  return sent;
}

/** A post without its key may be there twice, so nothing but such a server may look like one. */
const KEY_CHECKS = 4;

/**
 * Some servers let no page send them the key: the browser then stops every request that has one before it goes out.
 * Asked several times and with others in between, so that a network that comes and goes isn't taken for that.
 */
async function refusesKeys({ masto }: SendDeps, key: string): Promise<boolean> {
  const { accounts } = masto.v1;
  const isReachable = () => accounts.verifyCredentials().then(Boolean, () => false);
  const passesKey = () =>
    accounts
      .verifyCredentials(undefined, createHeader(key))
      .then(Boolean, (error: unknown) => error instanceof MastoHttpError);
  for (let check = 0; check < KEY_CHECKS; check++) {
    if (!(await isReachable()) || (await passesKey())) return false;
  }
  return isReachable();
}

/** Whether the form now wants what no edit can bring to a post that is there. */
function needsNewPost(post: Status, current: OpenTry, others: readonly OpenTry[]): boolean {
  const wanted = current.params;
  const differs = (name: string) => others.some(({ params }) => params[name] !== wanted[name]);
  const quoted = post.quote && "quotedStatus" in post.quote ? post.quote.quotedStatus?.id : undefined;
  return (
    Boolean(wanted.scheduledAt) ||
    (differs("visibility") && post.visibility !== wanted.visibility) ||
    (differs("inReplyToId") && (post.inReplyToId ?? undefined) !== wanted.inReplyToId) ||
    (differs("quotedStatusId") && quoted !== wanted.quotedStatusId)
  );
}

/** Brings what stands in the form to a post that is out. */
export async function updatePost(form: ComposeForm, id: string, { masto }: Pick<SendDeps, "masto">) {
  const requests = masto.v1.statuses.$select(id);
  try {
    return await requests.update(asParams(getEditParams(form.state)));
  } catch (error) {
    // Some servers refuse an edit that changes nothing, such as one that they already have.
    if (!(error instanceof MastoHttpError) || error.statusCode !== 422) throw error;
    const [post, source] = await Promise.all([requests.fetch(), requests.source.fetch()]).catch(() => {
      throw error;
    });
    const hasNewEnd = form.request.editStatus && post.poll?.expiresAt && !form.state.poll?.expiresAt;
    if (hasNewEnd || !isSamePost(form.state, readPost(post, source))) throw error;
    return post;
  }
}

function removePost(post: Sent, { masto }: SendDeps): Promise<void> {
  const { statuses, scheduledStatuses } = masto.v1;
  return removeOnce(() => (isScheduled(post) ? scheduledStatuses : statuses).$select(post.id).remove());
}

/**
 * The time at which the server will publish it; nothing for a post that is out. Some servers answer with an ordinary post
 * that is dated in the future.
 */
export function getScheduledTime(post: Sent, wanted: Date | null | undefined): string | undefined {
  if (isScheduled(post)) return attempt(() => new Date(post.scheduledAt).toISOString()) ?? undefined;
  const isForLater = wanted && "createdAt" in post && isSameMinute(post.createdAt, wanted);
  return isForLater ? wanted.toISOString() : undefined;
}
