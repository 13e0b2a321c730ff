import { useId } from "react";
import { useZap } from "../../../providers/contexts/ZapContext.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { Input } from "../../../ui/controls/TextFields.tsx";
import { SettingsRow } from "../../../ui/settings/SettingsRow.tsx";
import { useFieldSavedOnLeaving } from "./useFieldSavedOnLeaving.ts";

/** What goes with a zap when the user writes nothing else. */
export function DefaultZapCommentInput() {
  const t = useMessages();
  const id = `default-zap-comment-input${useId()}`;
  const { defaultZapComment, updateDefaultComment } = useZap();
  const field = useFieldSavedOnLeaving(defaultZapComment, updateDefaultComment);
  return (
    <SettingsRow layout="stacked" title={t("Default zap comment")} htmlFor={id}>
      <Input id={id} dir="auto" {...field} />
    </SettingsRow>
  );
}
