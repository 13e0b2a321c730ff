/*
 * Makes message records for the tests, sent between two made-up accounts.
 */
import type { DmMessage } from "../../services/database/records.ts";
import { createMessageRecord } from "../engine/messageRecords.ts";

export const [ADA, BO] = ["a".repeat(64), "b".repeat(64)] as [string, string];

interface TestMessage {
  from?: string;
  /** Seconds. */
  at: number;
  content?: string;
  /** Makes it a reaction to that message. */
  reactsTo?: string;
}

/**
 * Without `content` the id is the text, so a message needs no more than an id and a time.
 */
export function createMessage(id: string, { from = BO, at, content = id, reactsTo }: TestMessage): DmMessage {
  const to = from === BO ? ADA : BO;
  // `getReactionTarget` reads the first `e` tag, so this is what ties a reaction to its message.
  const tags = [["p", to], ...(reactsTo ? [["e", reactsTo]] : [])];
  const rumor = { id, pubkey: from, kind: reactsTo ? 7 : 14, tags, content, created_at: at };
  return createMessageRecord(rumor, from, to);
}
