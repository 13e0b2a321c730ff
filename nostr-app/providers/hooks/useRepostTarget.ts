import type { NostrEvent } from "nostr-tools/core";
import { NoAnswerError } from "../../services/client/lookups/lookUp.ts";
import { generateBech32IdFromATag, generateBech32IdFromETag } from "../../services/events/bech32Ids.ts";
import { isFalseZapReceipt } from "../../services/events/isFalseZapReceipt.ts";
import { isRepostEvent } from "../../services/events/references.ts";
import { findLikelyAuthor, getFirstTagValue, tagNameEquals } from "../../services/events/tags.ts";
import { sharedSignatureChecks } from "../../services/relays/signatures/signatureChecks.ts";
import { isEvent } from "../../services/relays/signatures/signatureVerifier.ts";
import { clientService, threadService } from "../../services/singletons.ts";
import { useDeletedEvent } from "../contexts/DeletedEventContext.ts";
import { useLookup } from "./useLookup.ts";

function readEmbeddedEvent({ content }: NostrEvent): NostrEvent | undefined {
  try {
    const embedded: unknown = JSON.parse(content);
    return isEvent(embedded) ? embedded : undefined;
  } catch {
    return undefined;
  }
}

/** Where the repost was seen, the event that it carries can be found too. */
function keepEmbeddedEvent(event: NostrEvent, repost: NostrEvent): void {
  clientService.addEventToCache(event);
  if (clientService.getSeenEventRelays(event.id).length > 0) return;
  for (const relay of clientService.getSeenEventRelays(repost.id))
    clientService.trackEventSeenOn(event.id, relay);
}

const findTargetName = (repost: NostrEvent) =>
  getFirstTagValue(repost, "a") ?? getFirstTagValue(repost, "e") ?? repost.id;

async function fetchNamedEvent(repost: NostrEvent): Promise<NostrEvent | undefined> {
  const { tags } = repost;
  const aTag = tags.find(tagNameEquals("a"));
  const eTag = tags.find(tagNameEquals("e"));
  const code = aTag
    ? generateBech32IdFromATag(aTag)
    : eTag && generateBech32IdFromETag(eTag, findLikelyAuthor(repost));
  if (!code) return undefined;
  const event = await clientService.fetchEvent(code);
  if (!event && !clientService.isAnswered(code)) throw new NoAnswerError();
  return event;
}

/** By the repost: what was found once shows at once. */
const foundTargets = new WeakMap<NostrEvent, NostrEvent>();
const peekRepostTarget = (repost: NostrEvent) => foundTargets.get(repost);

/** The event that a repost carries or names, as far as it can be shown. */
export async function findRepostTarget(repost: NostrEvent): Promise<NostrEvent | undefined> {
  const embedded = readEmbeddedEvent(repost);
  if (isRepostEvent(embedded)) return undefined;
  // Anybody can put anybody's name under a text.
  const genuine = embedded && (await sharedSignatureChecks.check(embedded));
  const target = genuine ?? (await fetchNamedEvent(repost));
  if (!target || isRepostEvent(target) || (await isFalseZapReceipt(target))) return undefined;
  if (genuine) keepEmbeddedEvent(target, repost);
  threadService.addRepliesToThread([target]);
  foundTargets.set(repost, target);
  return target;
}

/**
 * The event that a repost points to, unless the user has deleted it. Other events point to none. When no relay has
 * answered it `isSilent`, and nobody may say that there is none.
 */
export function useRepostTarget(event?: NostrEvent) {
  const { isEventDeleted } = useDeletedEvent();
  const repost = isRepostEvent(event) ? event : undefined;
  const { isFetching, error, value, latest } = useLookup(
    repost,
    findRepostTarget,
    undefined,
    peekRepostTarget,
  );
  // Relays bring another copy of a stored repost, or a newer one of the same note: it stays on view meanwhile.
  const isKnown = repost && latest && findTargetName(latest.key) === findTargetName(repost);
  const target = value ?? (isKnown ? latest.value : undefined);
  return {
    targetEvent: target && !isEventDeleted(target) ? target : null,
    isResolving: isFetching,
    isSilent: !target && error instanceof NoAnswerError,
  };
}
