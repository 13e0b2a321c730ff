import { useState } from "react";
import { TextField } from "../../../accounts/forms/TextField.tsx";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { isComposing } from "../../../services/util/isComposing.ts";
import { Button } from "../../../ui/controls/Button.tsx";
import { Spinner } from "../../../ui/Spinner.tsx";
import "./AddField.css";

interface AddFieldProps {
  placeholder: string;
  /** Gives what is wrong with the text; "" leaves it in the field without a word. */
  check?: (text: string) => string | undefined;
  /** The field is emptied at once, or when what it gives has become true; otherwise it keeps the text. */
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
  const [isAdding, setIsAdding] = useState(false);
  const isBusy = isAdding || isDisabled;

  function changeText(value: string) {
    setText(value);
    onTextChange?.(value);
  }
  function handleAdd() {
    if (!text || isBusy) return;
    const problem = check?.(text);
    setError(problem);
    if (problem !== undefined) return;
    const adding = onAdd(text);
    if (!adding) return changeText("");
    setIsAdding(true);
    adding.then((isAdded) => isAdded && changeText("")).finally(() => setIsAdding(false));
  }
  return (
    <div className="add-field">
      <TextField
        placeholder={placeholder}
        value={text}
        error={error}
        readOnly={isBusy}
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
        disabled={isBusy || (!text && !addsOnLeaving)}
        aria-busy={isAdding}
        onClick={handleAdd}
      >
        {isAdding && <Spinner />}
        {t("Add")}
      </Button>
    </div>
  );
}
