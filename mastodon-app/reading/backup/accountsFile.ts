import type { AccountRecord } from "../../core/storage/accounts.ts";
import { isRecord } from "../../core/util/isRecord.ts";

/** An account of a file, and whether this device has it already. */
export interface ImportCandidate {
  account: AccountRecord;
  isKnown: boolean;
}

/** "1@a.example": ids repeat between servers. */
export const getCandidateKey = ({ info, instanceURL }: AccountRecord): string => `${info.id}@${instanceURL}`;

/** A record without the right to speak for its account, and without the client's own secret on that server. */
function withoutSecrets({ accessToken: _, application: __, ...record }: AccountRecord): AccountRecord {
  return record;
}

export function writeAccountsFile(accounts: readonly AccountRecord[], now: Date): File {
  const pad = (value: number) => String(value).padStart(2, "0");
  const date = [now.getFullYear(), pad(now.getMonth() + 1), pad(now.getDate())].join("-");
  const time = [pad(now.getHours()), pad(now.getMinutes())].join("-");
  const content = JSON.stringify({ accounts: accounts.map(withoutSecrets), createdAt: now.getTime() });
  return new File([content], `accounts-${date}_${time}.mirelo.json`, { type: "application/json" });
}

/** What every place that names an account draws. */
const TEXTS = ["username", "displayName", "url", "avatar", "avatarStatic"];
const LISTS = ["emojis", "roles", "fields"];

/** One record without its parts in storage, or with others in their place, would break every later start. */
function isUsable(value: unknown): value is AccountRecord {
  if (!isRecord(value) || !isRecord(value.info)) return false;
  const { info } = value;
  return (
    TEXTS.every((name) => info[name] == null || typeof info[name] === "string") &&
    LISTS.every((name) => info[name] == null || Array.isArray(info[name])) &&
    Boolean(info.id) &&
    typeof info.id === "string" &&
    Boolean(info.acct) &&
    typeof info.acct === "string" &&
    typeof value.instanceURL === "string" &&
    /^[^\s/?#@]+$/.test(value.instanceURL)
  );
}

/** The accounts of a file, as they can be stored: a token in a file signs nobody in. Throws for another kind of file. */
export function readAccountsFile(text: string): AccountRecord[] {
  const content: unknown = JSON.parse(text);
  if (!isRecord(content) || !Array.isArray(content.accounts)) throw new TypeError("Not a list of accounts");
  const usable = content.accounts.filter(isUsable);
  // A list without anybody to choose would look like a file that holds nobody.
  if (usable.length === 0 && content.accounts.length > 0) throw new TypeError("Accounts of another kind");
  return usable.map(withoutSecrets);
}

/** Those that are here already first, each group in the file's order. */
export function listCandidates(
  accounts: readonly AccountRecord[],
  stored: readonly AccountRecord[],
): ImportCandidate[] {
  const known = new Set(stored.map(getCandidateKey));
  const candidates = accounts.map((account) => ({ account, isKnown: known.has(getCandidateKey(account)) }));
  return [...candidates.filter(({ isKnown }) => isKnown), ...candidates.filter(({ isKnown }) => !isKnown)];
}
