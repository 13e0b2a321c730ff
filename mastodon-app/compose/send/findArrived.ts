import type { mastodon } from "masto";
import { supportsFeature, supportsNativeQuote } from "../../core/api/features.ts";
import { nullIfMissing } from "../../core/api/isMissing.ts";
import { htmlToText } from "../../core/content/htmlToText.ts";
import { getCurrentAccountID } from "../../core/storage/accounts.ts";
import { isRecord } from "../../core/util/isRecord.ts";
import type { ComposeForm, ComposeState } from "../form/ComposeForm.ts";
import type { OpenTry, Status } from "../form/fields.ts";

type Scheduled = mastodon.v1.ScheduledStatus;
type Params = OpenTry["params"];

/** So far the server's clock may be from the device's. */
const CLOCK_ERROR_MS = 3_600_000;
const MINUTE_MS = 60_000;
/** Nobody writes two hundred posts between two tries. */
const MOST_PAGES = 5;

/** Servers trim texts, shorten mentions of their own people, and take the warning for the text where there is none. */
export const normalize = (...texts: unknown[]): string =>
  texts
    .filter(Boolean)
    .join("\n")
    .replace(/\r\n?/g, "\n")
    .replace(/@([\w.-]+)@[\w.:-]*\w/g, "@$1")
    .trim();

/** Some servers write the id of an answered post as a number, whose last digits are lost. */
const isSameId = (a: unknown, b: unknown) =>
  String(a ?? "") === String(b ?? "") || (typeof a === "number" && a === Number(b));

/** People whom a server limits can't write in public, and it says nothing. */
const getAudience = (visibility: unknown) => (visibility === "unlisted" ? "public" : visibility);

interface Known {
  visibility: unknown;
  inReplyToId?: unknown;
  /** Undefined where the server doesn't say */
  quotedId?: unknown;
  choices?: string;
  mediaAttachments: readonly { id: string }[];
}

export const getChoices = (poll: unknown): string =>
  isRecord(poll) && Array.isArray(poll.options)
    ? poll.options.map((option) => String(isRecord(option) ? option.title : option).trim()).join("\n")
    : "";

function isLike(params: Params, known: Known): boolean {
  const { visibility, inReplyToId, quotedId, choices, mediaAttachments } = known;
  const media = Array.isArray(params.mediaIds) ? params.mediaIds : [];
  return (
    getAudience(params.visibility) === getAudience(visibility) &&
    isSameId(inReplyToId, params.inReplyToId) &&
    (quotedId === undefined || isSameId(quotedId, params.quotedStatusId)) &&
    (choices === undefined || getChoices(params.poll) === choices) &&
    media.join() === mediaAttachments.map(({ id }) => id).join()
  );
}

/** A quote that waits for its author's word, or was refused, doesn't always say what it quotes. */
function getQuotedId({ quote }: Status): string | null | undefined {
  if (!quote) return supportsNativeQuote() ? null : undefined;
  return ("quotedStatus" in quote && quote.quotedStatus?.id) || undefined;
}

export const isSameMinute = (a: unknown, b: unknown) =>
  Math.abs(Date.parse(String(a)) - Date.parse(String(b))) < MINUTE_MS;

async function findWaiting(tries: readonly Params[], masto: mastodon.rest.Client): Promise<Scheduled | null> {
  if (!tries.some(({ scheduledAt }) => scheduledAt)) return null;
  let pages = 0;
  for await (const page of masto.v1.scheduledStatuses.list({ limit: 40 })) {
    for (const post of page) {
      const { params, mediaAttachments, scheduledAt } = post;
      const known = { ...params, mediaAttachments: mediaAttachments ?? [] };
      const text = normalize(params.spoilerText, params.text);
      const isSent = (wanted: Params) =>
        isSameMinute(wanted.scheduledAt, scheduledAt) &&
        isLike(wanted, known) &&
        normalize(wanted.spoilerText, wanted.status) === text;
      if (tries.some(isSent)) return post;
    }
    if (++pages >= MOST_PAGES) break;
  }
  return null;
}

async function findPublished(
  tries: readonly Params[],
  { firstTryMs, postBefore }: ComposeState,
  { statuses, accounts }: mastodon.rest.Client["v1"],
): Promise<Status | null> {
  const own = accounts.$select(getCurrentAccountID() ?? "");
  const sinceMs = (firstTryMs ?? Date.now()) - CLOCK_ERROR_MS;
  let pages = 0;
  for await (const page of own.statuses.list({ limit: 40 })) {
    for (const post of page) {
      if (post.id === postBefore || Date.parse(post.createdAt) < sinceMs) return null;
      const known = {
        ...post,
        quotedId: getQuotedId(post),
        // Other software may have left out the poll.
        choices: post.poll || supportsFeature("@gotosocial") ? getChoices(post.poll) : undefined,
      };
      const alike = post.reblog ? [] : tries.filter((params) => isLike(params, known));
      if (alike.length === 0) continue;
      const source = await nullIfMissing(statuses.$select(post.id).source.fetch());
      const text = source?.text ?? htmlToText(post.content, { truncateLinks: false });
      const written = normalize(source?.spoilerText ?? post.spoilerText, text);
      if (alike.some(({ spoilerText, status }) => normalize(spoilerText, status) === written)) return post;
    }
    if (++pages >= MOST_PAGES) break;
  }
  return null;
}

/**
 * Looks whether one of the form's open tries has reached the server, which may not say so itself: among the posts that
 * wait, then among the user's newest. Older ones don't count, or yesterday's "Good morning" would pass for today's.
 */
export async function findArrived(
  { state }: ComposeForm,
  masto: mastodon.rest.Client,
): Promise<Status | Scheduled | null> {
  const tries = state.openTries.map(({ params }) => params);
  if (tries.length === 0) return null;
  const waiting = await nullIfMissing(findWaiting(tries, masto));
  return waiting ?? findPublished(tries, state, masto.v1);
}
