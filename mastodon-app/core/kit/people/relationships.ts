import type { mastodon } from "masto";
import { clientApi } from "../../api/clients.ts";
import { states } from "../../state/states.ts";
import { getCurrentAccountID } from "../../storage/accounts.ts";
import { chunk } from "../../util/chunk.ts";
import { memoizeAsync } from "../../util/memoize.ts";

export type Relationship = mastodon.v1.Relationship;

const FAMILIAR_EXPIRY_MS = 600_000;

/** The kit's types want a bare list here, which it would send as "0=…". */
interface FamiliarFollowersResource {
  fetch(params: { id: string[] }): Promise<mastodon.v1.FamiliarFollowers[]>;
}

/** Servers refuse addresses that are too long. */
const MOST_AT_ONCE = 40;

let nextRequest: { ids: string[]; answer: Promise<mastodon.v1.FamiliarFollowers[]> } | undefined;

/** One request for all who are asked about at the same moment: a list of people asks for each of its rows. */
function askTogether(id: string): Promise<mastodon.v1.FamiliarFollowers[]> {
  if (!nextRequest || nextRequest.ids.length >= MOST_AT_ONCE) {
    const ids: string[] = [];
    const answer = Promise.resolve().then(() => {
      if (nextRequest?.ids === ids) nextRequest = undefined;
      const { familiarFollowers } = clientApi().masto.v1.accounts;
      return (familiarFollowers as unknown as FamiliarFollowersResource).fetch({ id: ids });
    });
    nextRequest = { ids, answer };
  }
  nextRequest.ids.push(id);
  return nextRequest.answer;
}

/** People whom the user follows and who follow this account. */
export const getFamiliarFollowers = memoizeAsync(
  async (id: string) => (await askTogether(id)).filter((answer) => answer.id === id),
  { expires: FAMILIAR_EXPIRY_MS },
);

/** Asks how the user stands to accounts, and notes it for every place that shows it. */
export async function askRelationships(ids: readonly string[]): Promise<Relationship[]> {
  const { relationships } = clientApi().masto.v1.accounts;
  const before = { ...states.relationships };
  const answers = await Promise.all(chunk(ids, MOST_AT_ONCE).map((id) => relationships.fetch({ id })));
  const found = answers.flat();
  for (const relationship of found) {
    const { id } = relationship;
    // What the user has changed meanwhile is newer.
    if (states.relationships[id] === before[id]) states.relationships[id] = relationship;
  }
  return found;
}

/** How the user stands to these accounts, by their id, as far as it isn't known. Nothing when there is nothing to ask, or no answer. */
export async function fetchRelationships(
  accounts: readonly { id: string }[] | null | undefined,
  known: Readonly<Record<string, unknown>> = {},
): Promise<Record<string, Relationship> | null | undefined> {
  if (!accounts?.length) return undefined;
  const currentId = getCurrentAccountID();
  const ids = [...new Set(accounts.map((account) => account.id))].filter(
    (wanted) => wanted !== currentId && !Object.hasOwn(known, wanted),
  );
  if (ids.length === 0) return null;
  try {
    const found = await askRelationships(ids);
    return Object.fromEntries(found.map((relationship) => [relationship.id, relationship]));
  } catch {
    return null;
  }
}
