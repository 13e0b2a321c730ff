import { isRecord } from "../util/isRecord.ts";

const POST = /^\/api\/v1\/statuses\/([^/]+)$/;

/**
 * Some servers give an edited post another id and answer to the old one, too. It stays the post that was asked for: every
 * screen that shows it looks for it under that id.
 */
export function keepAskedID(path: string, answer: unknown): void {
  const [, id] = POST.exec(path) ?? [];
  if (id && isRecord(answer) && "account" in answer) answer.id = decodeURIComponent(id);
}
