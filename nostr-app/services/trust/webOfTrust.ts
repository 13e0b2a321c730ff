/** Milliseconds. */
const TURN_PAUSE_MS = 200;
const FOLLOWINGS_PER_TURN = 20;
/** Of those who are followed by most, so many can be recommended. */
const RECOMMENDED_CANDIDATES = 50;

interface Gathering {
  pubkey: string;
  /** By public key: how many of the user's followings follow it, 0 for the followings themselves. */
  counts: Map<string, number>;
  fetchFollowings: (pubkey: string, isUpdated: boolean) => Promise<string[]>;
  /** Called once the user's own followings are known. */
  onFollowings?: () => Promise<void> | void;
  signal: AbortSignal;
}

export function addFollowings(counts: Map<string, number>, followings: string[]): void {
  for (const pubkey of followings) counts.set(pubkey, counts.get(pubkey) ?? 0);
}

/** Whom the user follows, and whom these follow. What is stored will do: the relays have better things to answer. */
export async function gatherWebOfTrust(gathering: Gathering): Promise<void> {
  const { pubkey, counts, fetchFollowings, onFollowings, signal } = gathering;
  const followings = await fetchFollowings(pubkey, false);
  if (signal.aborted) return;
  addFollowings(counts, followings);
  await onFollowings?.();
  for (let next = 0; next < followings.length && !signal.aborted; next += FOLLOWINGS_PER_TURN) {
    const turn = followings.slice(next, next + FOLLOWINGS_PER_TURN);
    await Promise.allSettled(
      turn.map(async (following) => {
        const others = await fetchFollowings(following, false);
        if (signal.aborted) return;
        for (const other of others) counts.set(other, (counts.get(other) ?? 0) + 1);
      }),
    );
    await new Promise((resolve) => setTimeout(resolve, TURN_PAUSE_MS));
  }
}

/** Some of those whom most of the user's followings follow, others each time. */
export function pickRecommended(
  counts: ReadonlyMap<string, number>,
  count: number,
  excludedPubkeys: ReadonlySet<string>,
): string[] {
  const candidates = [...counts]
    .filter(([pubkey]) => !excludedPubkeys.has(pubkey))
    .sort(([, a], [, b]) => b - a)
    .slice(0, RECOMMENDED_CANDIDATES)
    .map(([pubkey]) => pubkey);
  const picked: string[] = [];
  while (picked.length < count && candidates.length > 0) {
    picked.push(...candidates.splice(Math.floor(Math.random() * candidates.length), 1));
  }
  return picked;
}
