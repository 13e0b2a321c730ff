import { getEventHash } from "nostr-tools/pure";
import type { Rumor } from "../../services/database/records.ts";
import { isValidPubkey } from "../../services/events/userIds.ts";
import { isObject } from "../../services/settings/formats.ts";

const MAX_SECONDS_AHEAD = 365 * 24 * 60 * 60;

function isTag(value: unknown): value is string[] {
  return Array.isArray(value) && value.every((element) => typeof element === "string");
}

function isRumor(value: unknown): value is Omit<Rumor, "id"> {
  if (!isObject(value)) return false;
  const { pubkey, content, kind, tags, created_at: createdAt } = value;
  return (
    typeof pubkey === "string" &&
    isValidPubkey(pubkey) &&
    typeof content === "string" &&
    typeof kind === "number" &&
    Array.isArray(tags) &&
    tags.every(isTag) &&
    typeof createdAt === "number" &&
    Number.isSafeInteger(createdAt) &&
    createdAt >= 0 &&
    createdAt <= Date.now() / 1000 + MAX_SECONDS_AHEAD
  );
}

/** A message as somebody has written it, or null when its parts are not what they must be. Its id may be missing. */
export function readRumor(value: unknown): Omit<Rumor, "id"> | null {
  return isRumor(value) ? value : null;
}

/** As files hold messages. */
export function isRumorWithId(value: unknown): value is Rumor {
  return isRumor(value) && "id" in value && typeof value.id === "string" && /^[0-9a-f]{64}$/.test(value.id);
}

/** The id follows from the content: a claimed one could replace another message. */
export function withRumorId(rumor: Omit<Rumor, "id">): Rumor {
  return { ...rumor, id: getEventHash(rumor) };
}
