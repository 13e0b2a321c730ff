import { useState } from "react";
import { TextField } from "../../../accounts/forms/TextField.tsx";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { Button } from "../../../ui/controls/Button.tsx";
import { Spinner } from "../../../ui/Spinner.tsx";
import "./AddField.css";

interface AddFieldProps {
  placeholder: string;
  /** Gives what is wrong with the text. */
  check?: (text: string) => string | undefined;
  /** The field is emptied at once, or when what it gives has ended. */
  onAdd: (text: string) => Promise<void> | undefined;
  /** Leaving the field adds the text, too. */
  addsOnLeaving?: boolean;
}

/** A field for one more entry of a list. Enter and the button add it, once. */
export function AddField({ placeholder, check, onAdd, addsOnLeaving = false }: AddFieldProps) {
  const t = useMessages();
  const [text, setText] = useState("");
  const [error, setError] = useState<string>();
  const [isAdding, setIsAdding] = useState(false);

  function handleAdd() {
    if (!text || isAdding) return;
    const problem = check?.(text);
    setError(problem);
    if (problem) return;
    const adding = onAdd(text);
    if (!adding) return setText("");
    setIsAdding(true);
    adding.finally(() => {
      setIsAdding(false);
      setText("");
    });
  }
  return (
    <div className="add-field">
      <TextField
        placeholder={placeholder}
        value={text}
        error={error}
        readOnly={isAdding}
        onChange={(value) => {
          setText(value);
          setError(undefined);
        }}
        onBlur={addsOnLeaving ? handleAdd : undefined}
        onKeyDown={(event) => {
          // An input method confirms its word with Enter, too.
          if (event.key !== "Enter" || event.nativeEvent.isComposing) return;
          event.preventDefault();
          handleAdd();
        }}
      />
      <Button variant="secondary" disabled={isAdding} aria-busy={isAdding} onClick={handleAdd}>
        {isAdding && <Spinner />}
        {t("Add")}
      </Button>
    </div>
  );
}
