/*
 * Small labels for the head of a note. Those for protected events and for proof of work examine
 * the event themselves and draw nothing where they don't apply, so a caller can place them without
 * a check; the one for the original poster leaves that decision to its caller.
 */
import { hexToBytes } from "@noble/hashes/utils.js";
import type { NostrEvent } from "nostr-tools/core";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { countLeadingZeroBits } from "../../services/events/proofOfWork.ts";
import { isProtectedEvent, tagNameEquals } from "../../services/events/tags.ts";
import { joinClasses } from "../../ui/joinClasses.ts";
import "./NoteBadges.css";

/** Marks answers of whoever began the thread. */
export function OriginalPosterBadge() {
  const t = useMessages();
  return (
    <span className="note-badge" title={t("Original poster")}>
      OP
    </span>
  );
}

/** Only the author can give such an event to relays. */
export function ProtectedBadge({ event }: { event: NostrEvent }) {
  const t = useMessages();
  if (!isProtectedEvent(event)) return null;
  return (
    <span className="note-badge protected-badge" title={t("Protected event (NIP-70)")}>
      {t("Protected")}
    </span>
  );
}

/** How much work an event's id shows, in bits; 0 where none was claimed. */
export function getDifficulty({ id, tags }: Pick<NostrEvent, "id" | "tags">): number {
  // Without a nonce tag, zeros that an id has by chance would pass for work. The pattern comes
  // before hexToBytes, which throws on text that isn't hex.
  if (!tags.some(tagNameEquals("nonce")) || !/^[0-9a-f]{64}$/i.test(id)) return 0;
  // An id that begins with 0001 has three zero digits of 4 bits and three more zero bits in the 1,
  // so 15.
  return countLeadingZeroBits(hexToBytes(id));
}

export function ProofOfWorkBadge({ event, className }: { event: NostrEvent; className?: string }) {
  const t = useMessages();
  const difficulty = getDifficulty(event);
  if (difficulty === 0) return null;
  return (
    <span
      className={joinClasses("note-badge", className)}
      title={t("Proof of Work (difficulty {{minPow}})", { minPow: difficulty })}
    >
      PoW {difficulty}
    </span>
  );
}
