import { useState } from "react";
import { TextField } from "../../../accounts/forms/TextField.tsx";
import { useLatest } from "../../../providers/hooks/useLatest.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { isComposing } from "../../../services/util/isComposing.ts";
import { Button } from "../../../ui/controls/Button.tsx";
import { Spinner } from "../../../ui/Spinner.tsx";
import "./AddField.css";

interface AddFieldProps {
  placeholder: string;
  /** Gives what is wrong with the text; "" leaves it in the field without a word. */
  check?: (text: string) => string | undefined;
  /** What takes a while gives whether it was saved. The field is free for the next entry at once. */
  onAdd: (text: string) => Promise<boolean | undefined> | undefined;
  /** Leaving the field adds the text, too. */
  addsOnLeaving?: boolean;
  /** Tells of every change, also when the field is emptied. */
  onTextChange?: (text: string) => void;
  /** Another change to the list is under way. */
  isDisabled?: boolean;
}

/** A field for one more entry of a list. Enter and the button add it, once. */
export function AddField(props: AddFieldProps) {
  const { placeholder, check, onAdd, addsOnLeaving = false, onTextChange, isDisabled = false } = props;
  const t = useMessages();
  const [text, setText] = useState("");
  const [error, setError] = useState<string>();
  const [addingCount, setAddingCount] = useState(0);
  const isAdding = addingCount > 0;
  const getText = useLatest(text);

  function changeText(value: string) {
    setText(value);
    onTextChange?.(value);
  }
  async function handleAdd() {
    if (!text || isDisabled) return;
    const problem = check?.(text);
    setError(problem);
    if (problem !== undefined) return;
    const adding = onAdd(text);
    changeText("");
    if (!adding) return;
    setAddingCount((count) => count + 1);
    const isAdded = await adding;
    setAddingCount((count) => count - 1);
    // What could not be saved comes back, unless something else is typed by now.
    if (!isAdded && !getText()) changeText(text);
  }
  return (
    <div className="add-field">
      <TextField
        dir="auto"
        placeholder={placeholder}
        value={text}
        error={error}
        readOnly={isDisabled}
        onChange={(value) => {
          changeText(value);
          setError(undefined);
        }}
        onBlur={addsOnLeaving ? handleAdd : undefined}
        onKeyDown={(event) => {
          // An input method confirms its word with Enter, too.
          if (event.key !== "Enter" || isComposing(event.nativeEvent)) return;
          event.preventDefault();
          handleAdd();
        }}
      />
      <Button
        variant="secondary"
        disabled={isDisabled || (!text && !addsOnLeaving)}
        aria-busy={isAdding}
        onClick={handleAdd}
      >
        {isAdding && <Spinner />}
        {t("Add")}
      </Button>
    </div>
  );
}
