import type { NostrEvent } from "nostr-tools/core";
import { PollType } from "../constants/policies.ts";
import { normalizeUrl } from "../util/url.ts";
import { getTagValues } from "./tags.ts";

export interface PollMetadata {
  options: { id: string; label: string }[];
  pollType: PollType;
  /** Where the votes are collected. */
  relayUrls: string[];
  /** Seconds. */
  endsAt?: number;
}

/** Seconds. Beyond it there are no dates. */
const LAST_TIME = 8_640_000_000_000;

/** Gives null for a poll with nothing to choose. */
export function parsePoll({ tags }: Pick<NostrEvent, "tags">): PollMetadata | null {
  const poll: PollMetadata = { options: [], pollType: PollType.SINGLE_CHOICE, relayUrls: [] };
  for (const [name, value = "", label] of tags) {
    if (name === "option" && value && label) poll.options.push({ id: value, label });
    if (name === "relay" && value && normalizeUrl(value)) poll.relayUrls.push(value);
    if (name === "polltype" && value === PollType.MULTIPLE_CHOICE) poll.pollType = PollType.MULTIPLE_CHOICE;
    if (name === "endsAt") {
      const endsAt = Number.parseInt(value, 10);
      if (Math.abs(endsAt) <= LAST_TIME) poll.endsAt = endsAt;
    }
  }
  return poll.options.length > 0 ? poll : null;
}

export interface PollResponse {
  id: string;
  pubkey: string;
  selectedOptionIds: string[];
  created_at: number;
}

/** Gives null for a ballot that doesn't count: without a known option, or with several where one may be chosen. */
export function parsePollResponse(
  event: Pick<NostrEvent, "id" | "pubkey" | "created_at" | "tags">,
  optionIds: string[] | undefined,
  isMultipleChoice: boolean,
): PollResponse | null {
  const known = optionIds && new Set(optionIds);
  const chosen = getTagValues(event, "response").filter((id) => !known || known.has(id));
  const selectedOptionIds = [...new Set(chosen)];
  if (selectedOptionIds.length === 0 || (selectedOptionIds.length > 1 && !isMultipleChoice)) return null;
  const { id, pubkey, created_at } = event;
  return { id, pubkey, selectedOptionIds, created_at };
}
