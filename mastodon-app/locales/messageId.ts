import { generateMessageId } from "@lingui/message-utils/generateMessageId";

/** The id under which the catalogs hold a message: the start of its text's SHA-256 digest in URL-safe Base64. */
export function getMessageId(text: string): string {
  return generateMessageId(text).replaceAll("+", "-").replaceAll("/", "_");
}
