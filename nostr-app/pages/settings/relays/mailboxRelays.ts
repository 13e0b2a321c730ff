import { applyDifference } from "../../../providers/favoriteRelays/favoriteRelayTags.ts";
import type { RelayList } from "../../../services/events/relayList.ts";
import { isObject, listOf } from "../../../services/settings/formats.ts";

/** Where somebody reads, writes, or does both. */
export type MailboxRelay = RelayList["originalRelays"][number];

const SCOPES: MailboxRelay["scope"][] = ["both", "read", "write"];

/** One entry for each relay. Some lists name it twice, for reading and for writing. */
export function mergeMailboxRelays(relays: readonly MailboxRelay[]): MailboxRelay[] {
  const scopes = new Map<string, MailboxRelay["scope"]>();
  for (const { url, scope } of relays) {
    const known = scopes.get(url) ?? scope;
    scopes.set(url, known === scope ? scope : "both");
  }
  return [...scopes].map(([url, scope]) => ({ url, scope }));
}

export const hasSameRelays = (a: readonly MailboxRelay[], b: readonly MailboxRelay[]): boolean =>
  a.length === b.length &&
  a.every(({ url, scope }, index) => b[index]?.url === url && b[index].scope === scope);

/** Makes in `newest` what the user has changed in `shown` to get `wanted`, and nothing else. */
export function applyMailboxChanges(
  newest: readonly MailboxRelay[],
  shown: readonly MailboxRelay[],
  wanted: readonly MailboxRelay[],
): MailboxRelay[] {
  const listUrls = (relays: readonly MailboxRelay[]) => relays.map(({ url }) => url);
  const findScope = (relays: readonly MailboxRelay[], url: string) =>
    relays.find((relay) => relay.url === url)?.scope;
  return applyDifference(listUrls(newest), listUrls(shown), listUrls(wanted)).map((url) => {
    const wantedScope = findScope(wanted, url);
    const isChanged = wantedScope !== findScope(shown, url);
    return { url, scope: (isChanged ? wantedScope : findScope(newest, url)) ?? wantedScope ?? "both" };
  });
}

/** A relay list that is being changed. */
export interface MailboxEditing {
  /** The list that the user began with. */
  shown: MailboxRelay[];
  relays: MailboxRelay[];
}

export const startEditing = (relays: MailboxRelay[]): MailboxEditing => ({ shown: relays, relays });

function readRelay(kept: unknown): MailboxRelay | undefined {
  const scope = isObject(kept) && SCOPES.find((known) => known === kept.scope);
  return isObject(kept) && typeof kept.url === "string" && scope ? { url: kept.url, scope } : undefined;
}

/** As it was left. */
export function readMailboxEditing(kept: unknown): MailboxEditing | undefined {
  if (!isObject(kept)) return undefined;
  const [shown, relays] = [kept.shown, kept.relays].map(listOf(readRelay));
  return shown && relays && { shown, relays };
}
