import { AdditionalKind } from "../../services/constants/kinds.ts";
import type { DmConversation, DmMessage, Rumor } from "../../services/database/records.ts";
import { parseJson } from "../../services/settings/formats.ts";
import { getPeerPubkey, REACTION_KIND } from "../engine/messageRecords.ts";
import { isRumorWithId } from "../wraps/rumor.ts";

const KINDS: readonly number[] = [AdditionalKind.RUMOR_CHAT, AdditionalKind.RUMOR_FILE, REACTION_KIND];

/** Named by the day in UTC. */
export const getExportFileName = (now: Date) => `corvane-dm-${now.toISOString().slice(0, 10)}.jsonl`;

/** A message a line. What the account has deleted stays out, also when somebody else on this device still has it. */
export function writeChatHistory(
  accountPubkey: string,
  messages: DmMessage[],
  conversations: Pick<DmConversation, "pubkey" | "deletedAt">[],
): { text: string; count: number } {
  const deletedAt = new Map(conversations.map(({ pubkey, deletedAt: at = -1 }) => [pubkey, at]));
  const kept = messages.filter(
    (message) => message.createdAt > (deletedAt.get(getPeerPubkey(message, accountPubkey) ?? "") ?? -1),
  );
  return {
    text: kept.map(({ decryptedRumor }) => JSON.stringify(decryptedRumor)).join("\n"),
    count: kept.length,
  };
}

function readLine(line: string): Rumor | undefined {
  const value = parseJson(line);
  return isRumorWithId(value) && value.created_at > 0 && KINDS.includes(value.kind) ? value : undefined;
}

/** Lines that are no messages are counted, and cost nothing else. */
export function readChatHistory(text: string): { rumors: Rumor[]; skippedCount: number } {
  const lines = text.split("\n").filter((line) => line.trim());
  const rumors = lines.flatMap((line) => readLine(line) ?? []);
  return { rumors, skippedCount: lines.length - rumors.length };
}
