import { useCallback } from "react";
import { useWorkedOut } from "../../../feeds/list/useWorkedOut.ts";
import { useMuteList } from "../../../providers/contexts/MuteListContext.ts";
import { useUserTrust } from "../../../providers/contexts/UserTrustContext.ts";
import { TrustScoreFilterId } from "../../../services/constants/policies.ts";

interface Dated {
  pubkey: string;
  created_at: number;
}

const sortNewestFirst = <T extends Dated>(records: readonly T[]): T[] =>
  records.toSorted((a, b) => b.created_at - a.created_at);

/**
 * What people have done, without those whom the reader doesn't want to hear, newest first; nothing until that is known.
 * `read` gives the records and is another function whenever there are others.
 */
export function useTrustedRecords<T extends Dated>(read: () => readonly T[]): T[] | undefined {
  const { getMinTrustScore, meetsMinTrustScore } = useUserTrust();
  const { mutePubkeySet } = useMuteList();
  const minScore = getMinTrustScore(TrustScoreFilterId.INTERACTIONS);

  const work = useCallback((): T[] | Promise<T[]> => {
    const records = sortNewestFirst(read().filter(({ pubkey }) => !mutePubkeySet.has(pubkey)));
    if (minScore <= 0 || records.length === 0) return records;
    const verdicts = records.map(({ pubkey }) => meetsMinTrustScore(pubkey, minScore));
    return Promise.all(verdicts).then((areTrusted) => records.filter((_, index) => areTrusted[index]));
  }, [read, mutePubkeySet, minScore, meetsMinTrustScore]);
  return useWorkedOut<T[] | undefined>(work, undefined).value;
}
