import { RichText } from "../../core/i18n/RichText.tsx";
import { t } from "../../core/i18n/t.ts";
import { getTimeZoneName, ScheduledAtField } from "../../core/kit/dates/ScheduledAtField.tsx";
import { Icon } from "../../core/kit/icons/Icon.tsx";
import { type ComposeForm, useForm } from "./ComposeForm.ts";

export interface ScheduleBarProps {
  form: ComposeForm;
  onCancel: () => void;
}

/** When the post goes out, while that isn't at once. */
export function ScheduleBar({ form, onCancel }: ScheduleBarProps) {
  const { scheduledAt } = useForm(form);
  if (!scheduledAt) return null;
  // An emptied field keeps the post from going out, until it holds a time again.
  const setScheduledAt = (date: Date | null) => date && form.change({ scheduledAt: date });
  return (
    <div class="schedule-bar">
      <Icon icon="schedule" size="l" />
      {/* biome-ignore lint/a11y/noLabelWithoutControl: the field is the component in its text */}
      <label>
        <RichText
          text="Posting on <0/>"
          components={[<ScheduledAtField key="0" {...{ scheduledAt, setScheduledAt }} />]}
        />{" "}
        <small class="tag">{getTimeZoneName()}</small>
      </label>
      <button
        type="button"
        class="btn small plain"
        onClick={() => {
          form.change({ scheduledAt: null });
          onCancel();
        }}
      >
        {t("Cancel")}
      </button>
    </div>
  );
}
