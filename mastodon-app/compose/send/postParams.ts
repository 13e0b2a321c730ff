import { supportsFeature, supportsNativeQuote } from "../../core/api/features.ts";
import { getCurrentInstanceConfiguration } from "../../core/api/instance.ts";
import type { ComposeState } from "../form/ComposeForm.ts";
import {
  type ComposeFields,
  type ComposePoll,
  getPollSeconds,
  type OpenTry,
  type Status,
} from "../form/fields.ts";

/** Drops what has no value; false and empty lists stay. */
export function removeEmptyFields(params: Record<string, unknown>): Record<string, unknown> {
  return Object.fromEntries(Object.entries(params).filter(([, value]) => value != null));
}

function getPollParams(poll: ComposePoll, least?: number): Record<string, unknown> {
  const { expiresAt, ...rest } = poll;
  return { ...rest, expiresIn: getPollSeconds(poll, least) };
}

function getCommonParams(fields: ComposeFields): Record<string, unknown> {
  const { status, spoilerText, sensitive, sensitiveMedia, language, poll, mediaAttachments } = fields;
  const { visibility, quoteApprovalPolicy: policy } = fields;
  const { polls } = getCurrentInstanceConfiguration();
  const isClosed = visibility === "private" || visibility === "direct";
  return {
    status: status || null,
    spoilerText: (sensitive && spoilerText) || null,
    language,
    sensitive: sensitive || (sensitiveMedia && mediaAttachments.length > 0),
    poll: poll && getPollParams(poll, polls.minExpiration),
    mediaIds: mediaAttachments.map(({ id }) => id),
    // Posts for few can't be quoted, and the server knows that.
    quoteApprovalPolicy: supportsNativeQuote() && (!isClosed || policy === "nobody") ? policy : null,
  };
}

export interface PostTarget {
  quote: Status | null;
  replyToStatus?: Status | null;
}

/** What a request for a new post says, to send it and to tell later whether the form still says the same. */
export function createTry(state: ComposeState, { quote, replyToStatus }: PostTarget): OpenTry {
  const params = removeEmptyFields({
    ...getCommonParams(state),
    quotedStatusId: supportsNativeQuote() ? quote?.id : null,
    visibility: state.visibility,
    inReplyToId: replyToStatus?.id,
    scheduledAt: state.scheduledAt?.toISOString(),
  });
  return { params, descriptions: state.mediaAttachments.map(({ description }) => description) };
}

/** An edit can't change who sees the post, what it answers and quotes, and when it appears. */
export function getEditParams(fields: ComposeFields): Record<string, unknown> {
  const canDescribe = supportsFeature("@mastodon") || supportsFeature("@gotosocial/edit-media-attributes");
  const mediaAttributes = fields.mediaAttachments.map(({ id, description }) => ({ id, description }));
  return removeEmptyFields({
    ...getCommonParams(fields),
    // Without it the marks of a formatted text would be shown as they are written.
    contentType: fields.contentType,
    mediaAttributes: canDescribe ? mediaAttributes : null,
  });
}
