import type { mastodon } from "masto";
import { isRecord } from "../util/isRecord.ts";
import { serverURL } from "../util/serverURL.ts";
import { amendRecord } from "./amendRecord.ts";

type Account = mastodon.v1.Account;

const MAX_ACCOUNTS = 1000;

/** By server and id. What came last stands last. */
const newest = new Map<string, Account>();

/** Some answers name an account and say no more of it. */
const isWhole = (value: Record<string, unknown>): boolean =>
  typeof value.acct === "string" &&
  typeof value.note === "string" &&
  typeof value.followersCount === "number";

/** Notes what a server has just said of an account, whatever it was asked. */
export function noteAccount(server: string, value: Record<string, unknown>): void {
  if (!isWhole(value)) return;
  const account = value as unknown as Account;
  const key = `${server} ${account.id}`;
  newest.delete(key);
  newest.set(key, account);
  const [oldest] = newest.keys();
  if (newest.size > MAX_ACCOUNTS && oldest !== undefined) newest.delete(oldest);
}

/** Notes everybody whom a stream has told of, and amends what it says. The REST client does both for its answers. */
export function noteStreamed(payload: unknown, instance: string): void {
  if (Array.isArray(payload)) for (const member of payload) noteStreamed(member, instance);
  if (!isRecord(payload)) return;
  for (const member of Object.values(payload)) noteStreamed(member, instance);
  amendRecord(payload);
  if ("acct" in payload) noteAccount(serverURL(instance), payload);
}

/** The account as its server has described it last: the copy that a post carries is as old as the post's own. */
export const getNewestAccount = (account: Account, instance: string): Account =>
  newest.get(`${serverURL(instance)} ${account.id}`) ?? account;
