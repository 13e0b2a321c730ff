import { t } from "../../core/i18n/t.ts";
import { formatMonth } from "../../core/kit/dates/formatMonth.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";

export interface MonthPickerProps {
  class?: string;
  disabled?: boolean;
  /** "2026-03", or nothing */
  value: string;
  min: string;
  max: string;
  onInput: (input: { value: string; validity: { valid: boolean } }) => void;
}

const MONTHS = Array.from({ length: 12 }, (_, index) => String(index + 1).padStart(2, "0"));

/** A month and its year, where the platform has no field for them. */
export function MonthPicker({ class: className, disabled, value, min, max, onInput }: MonthPickerProps) {
  const [year = "", month = ""] = value.split("-");
  const shownYear = year || String(new Date().getFullYear());

  function report(nextYear: string, nextMonth: string) {
    const next = nextMonth && `${nextYear}-${nextMonth}`;
    // The texts of months are in the order of time.
    if (!next || (/^\d{4}$/.test(nextYear) && next >= min && next <= max)) {
      onInput({ value: next, validity: { valid: true } });
    }
  }

  return (
    <span class={["month-picker", className].filter(Boolean).join(" ")}>
      <Icon icon="month" size="l" />
      <select
        aria-label={t("Month")}
        disabled={disabled}
        value={month}
        onChange={({ currentTarget }) => report(shownYear, currentTarget.value)}
      >
        <option value="">{t("Month")}</option>
        <option disabled>-----</option>
        {MONTHS.map((one) => (
          <option key={one} value={one}>
            {formatMonth(Number(one) - 1, "long")}
          </option>
        ))}
      </select>
      <input
        type="number"
        aria-label={t("Year")}
        disabled={disabled}
        value={shownYear}
        min={min.slice(0, 4)}
        max={max.slice(0, 4)}
        onInput={({ currentTarget }) => month && report(currentTarget.value, month)}
      />
    </span>
  );
}
