import type { mastodon } from "masto";
import type { Visibility } from "../../core/kit/visibility.ts";
import type { ComposeDraft, OpenTry } from "../../core/state/sheetRequests.ts";
import { isRecord } from "../../core/util/isRecord.ts";
import { randomId } from "../../core/util/randomId.ts";

export type QuotePolicy = "public" | "followers" | "nobody";

/** A poll taken over from a post has more members of the server's, which go back to it. */
export interface ComposePoll {
  options: readonly string[];
  /** Seconds; a duration that was chosen from the list comes as its text. */
  expiresIn: number | string;
  multiple: boolean;
  /** The end of a published poll, which stays unless another duration is chosen */
  expiresAt?: string | null;
  /** Nobody sees how others have voted until it ends. */
  hideTotals?: boolean;
}

/** A file that is still on this device, an uploaded one, or one that an edited post has. */
export interface ComposeAttachment {
  /** Stays with the file whatever place it has in the list. */
  uid: string;
  fileData?: ArrayBuffer;
  file?: File;
  fileName?: string;
  /** A media type such as "image/png", or the server's word for one that it has. */
  type: string;
  size?: number;
  url?: string | null;
  previewUrl?: string | null;
  /** The server's, once it has the file */
  id: string | null;
  description: string | null;
  /** What the server has been told. */
  uploadedDescription?: string | null;
  /** Milliseconds since the epoch; absent for what came from the server */
  uploadedAt?: number;
  /** The server has the file but can't post it yet. */
  isProcessing?: boolean;
}

/** What the user fills in. */
export interface ComposeFields {
  status: string;
  spoilerText: string;
  /** Whether the content warning is on. */
  sensitive: boolean;
  sensitiveMedia: boolean;
  visibility: Visibility;
  language: string;
  poll: ComposePoll | null;
  mediaAttachments: readonly ComposeAttachment[];
  scheduledAt: Date | null;
  quoteApprovalPolicy: QuotePolicy;
  /** How the server of an edited post reads its text, such as "text/markdown"; most know only one way. */
  contentType?: string;
}

export const NEW_POLL: ComposePoll = { options: ["", ""], expiresIn: 86_400, multiple: false };

const VISIBILITIES = new Set<unknown>(["public", "unlisted", "private", "direct", "local"]);
const QUOTE_POLICIES = new Set<unknown>(["public", "followers", "nobody"]);

export const isVisibility = (value: unknown): value is Visibility => VISIBILITIES.has(value);
export const isQuotePolicy = (value: unknown): value is QuotePolicy => QUOTE_POLICIES.has(value);

/** The durations that polls can have, in seconds. */
export const POLL_DURATIONS = [300, 1800, 3600, 21_600, 86_400, 259_200, 604_800] as const;

/** How long to choose for a poll that ends at a certain time; the longest where that is later than all. */
export function pollExpiresIn(expiresAt: string | null | undefined): number {
  if (!expiresAt) return NEW_POLL.expiresIn as number;
  const secondsLeft = (Date.parse(expiresAt) - Date.now()) / 1000;
  return POLL_DURATIONS.find((seconds) => seconds >= secondsLeft) ?? POLL_DURATIONS[6];
}

/** Whether a published poll has ended, and nobody has given it more time. */
export const isPollOver = (poll: ComposePoll | null): boolean =>
  Boolean(poll?.expiresAt) && Date.parse(String(poll?.expiresAt)) <= Date.now();

/** Seconds for which a poll still runs. Servers count them from the edit, and want a least number. */
export function getPollSeconds({ expiresAt, expiresIn }: ComposePoll, least = 300): number {
  if (!expiresAt) return Number(expiresIn);
  return Math.max(least, Math.ceil((Date.parse(expiresAt) - Date.now()) / 1000));
}

/** Servers don't say that the counts are hidden: they leave them out. An edit that doesn't ask for it would show them. */
const hidesTotals = (poll: Record<string, unknown>, options: readonly unknown[]): boolean =>
  poll.hideTotals === true || options.some((option) => isRecord(option) && option.votesCount === null);

/** Takes the poll of a draft, whose choices are texts, or of a post, whose choices have titles. */
export function readPoll(value: unknown): ComposePoll | null {
  if (!isRecord(value) || !Array.isArray(value.options) || value.options.length === 0) return null;
  const { expiresIn, expiresAt } = value;
  const isDuration = typeof expiresIn === "number" || typeof expiresIn === "string";
  return {
    ...value,
    options: value.options.map((option) => String((isRecord(option) ? option.title : option) ?? "")),
    expiresIn: isDuration ? expiresIn : pollExpiresIn(typeof expiresAt === "string" ? expiresAt : null),
    multiple: Boolean(value.multiple),
    ...(hidesTotals(value, value.options) && { hideTotals: true }),
    expiresAt: typeof expiresAt === "string" && !Number.isNaN(Date.parse(expiresAt)) ? expiresAt : null,
  };
}

/** Takes the files of a draft, or the media of a post. */
export function readAttachments(values: readonly object[] | null | undefined): ComposeAttachment[] {
  return (values ?? []).filter(isRecord).map((value) => {
    const id = typeof value.id === "string" ? value.id : null;
    const description = typeof value.description === "string" ? value.description : null;
    return {
      uploadedDescription: description,
      ...value,
      uid: typeof value.uid === "string" ? value.uid : (id ?? randomId()),
      type: String(value.type ?? ""),
      id,
      description,
    };
  });
}

function readDate(value: string | Date | null | undefined): Date | null {
  const date = value ? new Date(value) : null;
  return date && !Number.isNaN(date.getTime()) ? date : null;
}

/** Lays what a draft holds over what stands in the form. An empty list and a missing poll count: they were removed. */
export function applyDraft(fields: ComposeFields, draft: ComposeDraft): ComposeFields {
  const { status, spoilerText, visibility, language, sensitive, sensitiveMedia, quoteApprovalPolicy } = draft;
  const contentType = fields.contentType ?? draft.contentType;
  return {
    status: status ?? "",
    spoilerText: spoilerText ?? fields.spoilerText,
    visibility: isVisibility(visibility) ? visibility : fields.visibility,
    language: language || fields.language,
    sensitive: sensitive ?? fields.sensitive,
    sensitiveMedia: sensitiveMedia ?? fields.sensitiveMedia,
    poll: draft.poll === undefined ? fields.poll : readPoll(draft.poll),
    mediaAttachments: draft.mediaAttachments
      ? readAttachments(draft.mediaAttachments)
      : fields.mediaAttachments,
    scheduledAt: draft.scheduledAt === undefined ? fields.scheduledAt : readDate(draft.scheduledAt),
    quoteApprovalPolicy: isQuotePolicy(quoteApprovalPolicy)
      ? quoteApprovalPolicy
      : fields.quoteApprovalPolicy,
    ...(contentType && { contentType }),
  };
}

export type Status = mastodon.v1.Status;
export type { OpenTry };
