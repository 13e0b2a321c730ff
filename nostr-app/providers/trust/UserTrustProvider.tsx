import { type ReactNode, useEffect, useMemo, useState } from "react";
import { SPAM_PERCENTILE_THRESHOLD } from "../../services/constants/limits.ts";
import { FeedTrustScoreFilterId } from "../../services/constants/policies.ts";
import { StorageKey } from "../../services/constants/storageKeys.ts";
import { getPubkeysFromPTags } from "../../services/events/tags.ts";
import {
  clientService,
  dulmereService,
  localStorageService,
  webOfTrustCounts,
} from "../../services/singletons.ts";
import { addFollowings, gatherWebOfTrust, pickRecommended } from "../../services/trust/webOfTrust.ts";
import { afterFirstNotes } from "../../services/util/firstNotes.ts";
import { runWhenIdle } from "../../services/util/runWhenIdle.ts";
import { useNostr } from "../contexts/NostrContext.ts";
import { type UserTrust, UserTrustContext } from "../contexts/UserTrustContext.ts";

interface Circle {
  /** Everybody whom the user's followings vouch for, also while that is still being found out. */
  counts: ReadonlyMap<string, number>;
}

type TrustChecks = Pick<
  UserTrust,
  "isUserTrusted" | "isSpammer" | "meetsMinTrustScore" | "pickRecommendedPubkeys"
>;

function createTrustChecks(ownPubkey: string | null, { counts }: Circle): TrustChecks {
  const isInCircle = (pubkey: string) => pubkey === ownPubkey || counts.has(pubkey);
  const isUserTrusted = (pubkey: string) => !ownPubkey || isInCircle(pubkey);
  /** Who can't be judged passes: a silent service must not hide people. */
  async function reaches(pubkey: string, score: number): Promise<boolean> {
    const percentile = await dulmereService.fetchUserPercentile(pubkey);
    return percentile === null || percentile >= score;
  }
  return {
    isUserTrusted,
    isSpammer: async (pubkey) =>
      !isUserTrusted(pubkey) && !(await reaches(pubkey, SPAM_PERCENTILE_THRESHOLD)),
    meetsMinTrustScore: async (pubkey, minScore) =>
      minScore === 0 || isInCircle(pubkey) || reaches(pubkey, minScore),
    pickRecommendedPubkeys: (count, excludedPubkeys) => pickRecommended(counts, count, excludedPubkeys),
  };
}

/** The user's web of trust; another object each time that somebody in it may have to be judged anew. */
function useCircle(): Circle {
  const { pubkey, followListEvent } = useNostr();
  const [circle, setCircle] = useState<Circle>({ counts: webOfTrustCounts });
  // Without a list there is nobody to ask about; one that couldn't be fetched comes when the network is back.
  const listOwner = followListEvent?.pubkey === pubkey ? pubkey : null;

  useEffect(() => {
    webOfTrustCounts.clear();
    if (!listOwner) return;
    const tell = () => setCircle({ counts: webOfTrustCounts });
    const wanted = new AbortController();
    const { signal } = wanted;
    gatherWebOfTrust({
      pubkey: listOwner,
      counts: webOfTrustCounts,
      fetchFollowings: clientService.fetchFollowings,
      // Hundreds of lists come now, and the first notes go before them.
      async onFollowings() {
        await afterFirstNotes();
        await new Promise<void>(runWhenIdle);
      },
      signal,
    })
      .catch((error: unknown) => console.warn("[trust] the user's followings are not known:", error))
      .finally(() => !signal.aborted && tell());
    return () => wanted.abort();
  }, [listOwner]);

  useEffect(() => {
    if (!followListEvent || !listOwner) return;
    addFollowings(webOfTrustCounts, getPubkeysFromPTags(followListEvent.tags));
    setCircle({ counts: webOfTrustCounts });
  }, [listOwner, followListEvent]);

  return circle;
}

const SCORE_KEYS: StorageKey[] = [StorageKey.MIN_TRUST_SCORE, StorageKey.MIN_TRUST_SCORE_MAP];

const readScores = () => ({
  minTrustScore: localStorageService.getMinTrustScore(),
  minTrustScoreMap: localStorageService.getMinTrustScoreMap(),
});

/** From whom the user wants to read at each place of the client: everybody at 0, the web of trust at 100. */
function useMinTrustScores() {
  const [scores, setScores] = useState(readScores);
  useEffect(
    () =>
      localStorageService.listenChanges((key) => {
        if (SCORE_KEYS.includes(key)) setScores(readScores());
      }),
    [],
  );
  return useMemo(() => {
    const { minTrustScore, minTrustScoreMap } = scores;
    const getMinTrustScore: UserTrust["getMinTrustScore"] = (place) =>
      (place === FeedTrustScoreFilterId.DEFAULT ? undefined : minTrustScoreMap[place]) ?? minTrustScore;
    const updateMinTrustScore: UserTrust["updateMinTrustScore"] = (place, score) => {
      if (score < 0 || score > 100) return;
      if (place === FeedTrustScoreFilterId.DEFAULT) localStorageService.setMinTrustScore(score);
      else {
        // Another tab may have set other places meanwhile.
        const stored = localStorageService.getMinTrustScoreMap();
        localStorageService.setMinTrustScoreMap({ ...stored, [place]: score });
      }
      setScores(readScores());
    };
    return { minTrustScore, minTrustScoreMap, getMinTrustScore, updateMinTrustScore };
  }, [scores]);
}

export function UserTrustProvider({ children }: { children: ReactNode }) {
  const { pubkey } = useNostr();
  const circle = useCircle();
  const scores = useMinTrustScores();
  const checks = useMemo(() => createTrustChecks(pubkey, circle), [pubkey, circle]);
  const value = useMemo(() => ({ ...scores, ...checks }), [scores, checks]);
  return <UserTrustContext value={value}>{children}</UserTrustContext>;
}
