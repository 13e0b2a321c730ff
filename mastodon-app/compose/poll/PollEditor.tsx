import { t } from "../../core/i18n/t.ts";
import { getRelativeText } from "../../core/kit/dates/relativeText.ts";
import "../../core/kit/graphemeInput.ts";
import { formatUnit, shortenNumber } from "../../core/kit/numbers.ts";
import { type ComposePoll, isPollOver, POLL_DURATIONS } from "../form/fields.ts";
import { SuggestionExpander } from "../text/SuggestionExpander.tsx";
import "../../core/kit/graphemeInput.css";
import "./PollEditor.css";

const LABELS: Record<(typeof POLL_DURATIONS)[number], () => string> = {
  300: formatUnit(5, "minute"),
  1800: formatUnit(30, "minute"),
  3600: formatUnit(1, "hour"),
  21600: formatUnit(6, "hour"),
  86400: formatUnit(1, "day"),
  259200: formatUnit(3, "day"),
  604800: formatUnit(1, "week"),
};

export interface PollEditorProps {
  poll: ComposePoll;
  /** The language of the post */
  lang: string;
  disabled: boolean;
  /** Nothing takes the poll away. */
  onInput: (poll?: ComposePoll) => void;
  maxOptions?: number;
  maxCharactersPerOption?: number;
  minExpiration?: number;
  maxExpiration?: number;
}

/** The choices of a poll, and for how long it runs. */
export function PollEditor(props: PollEditorProps) {
  const { poll, lang, disabled, onInput, maxOptions = Infinity, maxCharactersPerOption } = props;
  const { minExpiration = Infinity, maxExpiration = 0 } = props;
  const { options, expiresIn, expiresAt, multiple } = poll;
  const durations = POLL_DURATIONS.filter((seconds) => seconds >= minExpiration && seconds <= maxExpiration);
  const setOptions = (changed: readonly string[]) => onInput({ ...poll, options: changed });

  return (
    <fieldset class="poll-editor" aria-label={t("Poll")}>
      <ol class="poll-choices">
        {options.map((option, place) => {
          const label = t("Choice {0}", [shortenNumber(place + 1)]);
          return (
            <li key={place}>
              <SuggestionExpander keys=":" class="poll-choice">
                <grapheme-input>
                  <input
                    type="text"
                    required
                    value={option}
                    disabled={disabled}
                    maxLength={maxCharactersPerOption}
                    placeholder={label}
                    aria-label={label}
                    lang={lang}
                    spellcheck
                    autoComplete="off"
                    dir="auto"
                    data-takes-emoji
                    onInput={({ currentTarget }) =>
                      setOptions(options.map((each, index) => (index === place ? currentTarget.value : each)))
                    }
                  />
                </grapheme-input>
              </SuggestionExpander>
              <button
                type="button"
                class="icon-btn"
                title={t("Remove")}
                aria-label={t("Remove")}
                disabled={disabled || options.length <= 1}
                onClick={() => setOptions(options.filter((_, index) => index !== place))}
              >
                −
              </button>
            </li>
          );
        })}
      </ol>
      <div class="poll-toolbar">
        <button
          type="button"
          class="icon-btn"
          title={t("Add")}
          aria-label={t("Add")}
          disabled={disabled || options.length >= maxOptions}
          onClick={() => setOptions([...options, ""])}
        >
          +
        </button>
        <label>
          <input
            type="checkbox"
            checked={multiple}
            disabled={disabled}
            onChange={({ currentTarget }) => onInput({ ...poll, multiple: currentTarget.checked })}
          />{" "}
          {t("Multiple choice")}
        </label>
        <label>
          {t("Duration")}{" "}
          <select
            value={expiresAt ? "" : String(expiresIn)}
            disabled={disabled}
            onChange={({ currentTarget }) =>
              onInput({ ...poll, expiresIn: currentTarget.value, expiresAt: null })
            }
          >
            {expiresAt && (
              <option value="" disabled={isPollOver(poll)}>
                {isPollOver(poll) ? t("Ended") : getRelativeText(new Date(expiresAt), Date.now())}
              </option>
            )}
            {durations.map((seconds) => (
              <option key={seconds} value={seconds}>
                {LABELS[seconds]()}
              </option>
            ))}
          </select>
        </label>
        <button type="button" class="btn small plain danger" disabled={disabled} onClick={() => onInput()}>
          {t("Remove poll")}
        </button>
      </div>
    </fieldset>
  );
}
