/*
 * Holds a draft of one tab's name, reply switch and kinds, and hands it over only when the form is
 * submitted. The states start from `initial` and do not follow it later, so another tab needs a
 * freshly mounted editor. `TabForm` checks the name, while the kinds are checked here.
 */
import { useId, useState } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import type { FeedTab } from "../../services/constants/tabs.ts";
import { FormItem } from "../../ui/controls/FormItem.tsx";
import { Switch } from "../../ui/controls/Switch.tsx";
import { Label } from "../../ui/controls/TextFields.tsx";
import { KindGroupToggles } from "./KindGroupToggles.tsx";
import { TabForm } from "./TabForm.tsx";
import "./FeedTabEditor.css";

export type FeedTabValues = Required<Pick<FeedTab, "label" | "hideReplies" | "kinds">>;

interface FeedTabEditorProps {
  /** None for a new tab. */
  initial?: FeedTab | undefined;
  onSave: (tab: FeedTabValues & { id: string | undefined }) => void;
  onCancel: () => void;
  autoFocusLabel: boolean;
}

/** The name of a tab, and what it shows. */
export function FeedTabEditor({ initial, onSave, ...props }: FeedTabEditorProps) {
  const t = useMessages();
  const [label, setLabel] = useState(initial?.label ?? "");
  const [hideReplies, setHideReplies] = useState(initial?.hideReplies ?? false);
  // A tab without `kinds` starts with none chosen, and cannot be saved until there is at least
  // one.
  const [kinds, setKinds] = useState(initial?.kinds ?? []);
  const repliesId = useId();

  function handleSave(name: string) {
    // `name` arrives trimmed, unlike the state `label`. The kinds are copied because `sort` works
    // in place, and compared as numbers: 7 comes before 30, where the default text order would put
    // 30 first.
    onSave({ id: initial?.id, label: name, hideReplies, kinds: [...kinds].sort((a, b) => a - b) });
  }
  return (
    <TabForm
      {...props}
      label={label}
      onLabelChange={setLabel}
      placeholder={t("e.g. Highlights")}
      canSave={kinds.length > 0}
      onSave={handleSave}
    >
      <div className="feed-tab-replies">
        <Label htmlFor={repliesId}>{t("Hide replies")}</Label>
        <Switch id={repliesId} checked={hideReplies} onCheckedChange={setHideReplies} />
      </div>
      <FormItem>
        <h3 className="label">{t("Event kinds")}</h3>
        <KindGroupToggles kinds={kinds} onChange={setKinds} />
      </FormItem>
    </TabForm>
  );
}
