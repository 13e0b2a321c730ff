import { useRef } from "preact/hooks";
import { t } from "../../core/i18n/t.ts";
import { formatMonth } from "../../core/kit/dates/formatMonth.ts";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { toLatinDigits } from "../../core/util/latinDigits.ts";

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
  const monthField = useRef<HTMLSelectElement>(null);
  const yearField = useRef<HTMLInputElement>(null);
  const shownYear = year || String(new Date().getFullYear());

  // The fields hold what somebody has chosen also while it is no month of the allowed ones yet.
  function report() {
    const chosenMonth = monthField.current?.value ?? "";
    const chosenYear = toLatinDigits(yearField.current?.value ?? "").trim();
    const next = chosenMonth && `${chosenYear}-${chosenMonth}`;
    // The texts of months are in the order of time.
    if (next === value || (next && !(/^\d{4}$/.test(chosenYear) && next >= min && next <= max))) return;
    onInput({ value: next, validity: { valid: true } });
  }

  return (
    <span class={["month-picker", className].filter(Boolean).join(" ")}>
      <Icon icon="month" size="l" />
      <select ref={monthField} aria-label={t("Month")} disabled={disabled} value={month} onChange={report}>
        <option value="">{t("Month")}</option>
        <option disabled>-----</option>
        {MONTHS.map((one) => (
          <option key={one} value={one}>
            {formatMonth(Number(one) - 1, "long")}
          </option>
        ))}
      </select>
      <input
        ref={yearField}
        // Number fields drop the digits of Arabic and Persian keyboards.
        inputMode="numeric"
        autoComplete="off"
        aria-label={t("Year")}
        disabled={disabled}
        value={shownYear}
        onInput={report}
      />
    </span>
  );
}
