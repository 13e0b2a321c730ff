import type { Messages } from "@lingui/core";
import { getMessageId, type MessagePart, parseMessage } from "./messageFormat.ts";

/**
 * The catalogs of the client as it runs from its sources: English, compiled text by text when first asked for. The
 * build puts a module in place of this one that gets the English texts of each module with it and names the files of the
 * other languages.
 */
export const ENGLISH_MESSAGES: Messages = {};

/** Where the catalog of a language lies, by its code. */
export const catalogFiles: Record<string, string> = {};

export interface WrittenMessage {
  id: string;
  /** The English text, for a language whose catalog lacks it. */
  message?: string;
}

const writtenMessages = new Map<string, WrittenMessage>();

/** Gives a message the id that was chosen for it by hand. */
export function nameMessage(text: string, id: string): string {
  remember(id, text, parseMessage(text), id);
  return id;
}

/** Finds the message of an English text, or of an id from `nameMessage`. */
export function findMessage(text: string): WrittenMessage {
  const written = writtenMessages.get(text);
  if (written) return written;
  const parts = parseMessage(text);
  return remember(text, text, parts, getMessageId(parts));
}

function remember(key: string, message: string, parts: MessagePart[], id: string): WrittenMessage {
  const written = { id, message };
  writtenMessages.set(key, written);
  ENGLISH_MESSAGES[id] = parts;
  return written;
}
