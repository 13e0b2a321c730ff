import { AdditionalKind } from "../../services/constants/kinds.ts";
import type { DmConversation, DmMessage, Rumor } from "../../services/database/records.ts";
import { parseJson } from "../../services/settings/formats.ts";
import { isHidden } from "../engine/conversations.ts";
import { getPeerPubkey, REACTION_KIND } from "../engine/messageRecords.ts";
import type { ExportedMessage } from "../engine/receiving.ts";
import { isRumorWithId } from "../wraps/rumor.ts";

const KINDS: readonly number[] = [AdditionalKind.RUMOR_CHAT, AdditionalKind.RUMOR_FILE, REACTION_KIND];

/** Named by the day in UTC. */
export const getExportFileName = (now: Date) => `corvane-dm-${now.toISOString().slice(0, 10)}.jsonl`;

/** A message a line. What the account has deleted stays out, also when somebody else on this device still has it. */
export function writeChatHistory(
  accountPubkey: string,
  messages: DmMessage[],
  conversations: Pick<DmConversation, "pubkey" | "deletedAt" | "deletedIds">[],
): { text: string; count: number } {
  const byPeer = new Map(conversations.map((conversation) => [conversation.pubkey, conversation]));
  const kept = messages.filter(
    (message) => !isHidden(message, byPeer.get(getPeerPubkey(message, accountPubkey) ?? "")),
  );
  const lines = kept.map(({ decryptedRumor, sendState, verified }): ExportedMessage => {
    return {
      ...decryptedRumor,
      ...(sendState && { sendState: "failed" }),
      ...(verified === false && { verified }),
    };
  });
  return { text: lines.map((line) => JSON.stringify(line)).join("\n"), count: kept.length };
}

function readLine(line: string): ExportedMessage | undefined {
  const value = parseJson(line);
  if (!(isRumorWithId(value) && value.created_at > 0 && KINDS.includes(value.kind))) return undefined;
  const { sendState, verified, ...rumor }: Rumor & { sendState?: unknown; verified?: unknown } = value;
  return {
    ...rumor,
    ...(sendState === "failed" && { sendState }),
    ...(verified === false && { verified }),
  };
}

/** Lines that are no messages are counted, and cost nothing else. */
export function readChatHistory(text: string): { messages: ExportedMessage[]; skippedCount: number } {
  const lines = text.split("\n").filter((line) => line.trim());
  const messages = lines.flatMap((line) => readLine(line) ?? []);
  return { messages, skippedCount: lines.length - messages.length };
}
