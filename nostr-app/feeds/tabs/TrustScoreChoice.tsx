/*
 * Shows a trust score and offers two ways to set it, a slider and a row of presets, which report
 * through the same `onChange`. It keeps no score of its own: the number, the marked preset and the
 * description all follow `score`.
 */
import { useId } from "react";
import { formatPercent } from "../../i18n/formatPercent.ts";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import { describeTrustFilter, trustFilterLevels } from "../../providers/trustFilter.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { Slider } from "../../ui/controls/Slider.tsx";
import "./TrustScoreChoice.css";

/**
 * The slider moves through 0, 5, 10 and so on to 100. The presets pass their values on without
 * this step.
 */
const STEP = 5;

interface TrustScoreChoiceProps {
  /**
   * From 0 to 100. A score of 60 reaches `formatPercent` as 0.6, while 0 is shown as the text for
   * "off".
   */
  score: number;
  /**
   * Can come many times during one drag, so a caller that saves should wait for the last, as
   * `useScore` does.
   */
  onChange: (score: number) => void;
}

/** What the panel of the filter holds. */
export function TrustScoreChoice({ score, onChange }: TrustScoreChoiceProps) {
  const t = useMessages();
  const labelId = useId();
  return (
    <>
      <div className="trust-threshold">
        <span id={labelId}>{t("trust-filter.filter-threshold")}</span>
        <b>{score === 0 ? t("trust-filter.off") : formatPercent(score / 100)}</b>
      </div>
      <Slider
        aria-labelledby={labelId}
        min={0}
        max={100}
        step={STEP}
        value={[score]}
        onValueChange={([value = 0]) => onChange(value)}
      />
      <div className="trust-presets">
        <span>{t("trust-filter.quick-presets")}</span>
        <div className="filter-panel-row">
          {trustFilterLevels.map(({ value, label }) => (
            <Button
              key={value}
              variant={value === score ? "default" : "secondary"}
              size="sm"
              aria-pressed={value === score}
              onClick={() => onChange(value)}
            >
              {t(label)}
            </Button>
          ))}
        </div>
      </div>
      <div className="trust-description">
        <p>{describeTrustFilter(score, t)}</p>
        <p>{t("trust-filter.trust-score-description")}</p>
      </div>
    </>
  );
}
