import { Shield, ShieldCheck } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { useUserTrust } from "../../providers/contexts/UserTrustContext.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { lazyContent } from "../../ui/navigation/lazyPage.tsx";
import { FilterPanel } from "./FilterPanel.tsx";
import "./TrustScoreFilter.css";

const SAVE_AFTER_MS = 300;

const TrustScoreChoice = lazyContent(async () => (await import("./TrustScoreChoice.tsx")).TrustScoreChoice);

interface TrustScoreFilterProps {
  /** The place whose score it sets: one of `FeedTrustScoreFilterId`, or a feed's id. */
  filterId: string;
  onOpenChange?: (isOpen: boolean) => void;
}

/** Chooses how much trust the authors of a list must have. */
export function TrustScoreFilter({ filterId, onOpenChange }: TrustScoreFilterProps) {
  const t = useMessages();
  const [isOpen, setIsOpen] = useState(false);
  const { score, changeScore } = useScore(filterId);

  function handleOpenChange(isNowOpen: boolean) {
    setIsOpen(isNowOpen);
    onOpenChange?.(isNowOpen);
  }
  const icon = (
    <span className="trust-icon">
      {score === 100 ? <ShieldCheck aria-hidden /> : <Shield aria-hidden />}
      {score > 0 && score < 100 && <small>{score}</small>}
    </span>
  );
  return (
    <FilterPanel
      open={isOpen}
      onOpenChange={handleOpenChange}
      title={t("trust-filter.title")}
      icon={icon}
      mark={score > 0 ? "color" : undefined}
    >
      <TrustScoreChoice score={score} onChange={changeScore} />
    </FilterPanel>
  );
}

/** The score of a place. A change shows at once, and is saved when the slider has come to rest. */
function useScore(filterId: string) {
  const { getMinTrustScore, updateMinTrustScore } = useUserTrust();
  const [unsaved, setUnsaved] = useState<{ filterId: string; score: number }>();
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  // biome-ignore lint/correctness/useExhaustiveDependencies: what waits for one place is not saved for another
  useEffect(() => () => clearTimeout(timer.current), [filterId]);

  function changeScore(score: number) {
    setUnsaved({ filterId, score });
    clearTimeout(timer.current);
    timer.current = setTimeout(() => {
      updateMinTrustScore(filterId, score);
      setUnsaved(undefined);
    }, SAVE_AFTER_MS);
  }
  const score = unsaved?.filterId === filterId ? unsaved.score : getMinTrustScore(filterId);
  return { score, changeScore };
}
