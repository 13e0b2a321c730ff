import { type FormEvent, useId, useState } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import type { FeedTab } from "../../services/constants/tabs.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { FormItem } from "../../ui/controls/FormItem.tsx";
import { Switch } from "../../ui/controls/Switch.tsx";
import { Input, Label } from "../../ui/controls/TextFields.tsx";
import { DialogFooter } from "../../ui/overlays/Dialog.tsx";
import { KindGroupToggles } from "./KindGroupToggles.tsx";
import "./FeedTabEditor.css";

const MAX_LENGTH = 40;

export type FeedTabValues = Required<Pick<FeedTab, "label" | "hideReplies" | "kinds">>;

interface FeedTabEditorProps {
  /** None for a new tab. */
  initial?: FeedTab | undefined;
  onSave: (tab: FeedTabValues & { id: string | undefined }) => void;
  onCancel: () => void;
  autoFocusLabel: boolean;
}

/** The name of a tab, and what it shows. */
export function FeedTabEditor({ initial, onSave, onCancel, autoFocusLabel }: FeedTabEditorProps) {
  const t = useMessages();
  const [label, setLabel] = useState(initial?.label ?? "");
  const [hideReplies, setHideReplies] = useState(initial?.hideReplies ?? false);
  const [kinds, setKinds] = useState(initial?.kinds ?? []);
  const labelId = useId();
  const repliesId = useId();
  const canSave = label.trim() !== "" && kinds.length > 0;

  function handleSubmit(event: FormEvent) {
    event.preventDefault();
    if (!canSave) return;
    const sortedKinds = [...kinds].sort((a, b) => a - b);
    onSave({ id: initial?.id, label: label.trim(), hideReplies, kinds: sortedKinds });
  }
  return (
    <form className="feed-tab-editor" onSubmit={handleSubmit}>
      <FormItem>
        <Label htmlFor={labelId}>{t("Tab name")}</Label>
        <Input
          id={labelId}
          value={label}
          maxLength={MAX_LENGTH}
          placeholder={t("e.g. Highlights")}
          dir="auto"
          autoComplete="off"
          autoFocus={autoFocusLabel}
          onChange={({ target }) => setLabel(target.value)}
        />
      </FormItem>
      <div className="feed-tab-replies">
        <Label htmlFor={repliesId}>{t("Hide replies")}</Label>
        <Switch id={repliesId} checked={hideReplies} onCheckedChange={setHideReplies} />
      </div>
      <FormItem>
        <h3 className="label">{t("Event kinds")}</h3>
        <KindGroupToggles kinds={kinds} onChange={setKinds} />
      </FormItem>
      <DialogFooter>
        <Button variant="secondary" onClick={onCancel}>
          {t("Cancel")}
        </Button>
        <Button type="submit" disabled={!canSave}>
          {t("Save")}
        </Button>
      </DialogFooter>
    </form>
  );
}
