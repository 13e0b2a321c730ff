import { Plus, X } from "lucide-react";
import { useId, useState } from "react";
import { useContentPolicy } from "../../../providers/contexts/ContentPolicyContext.ts";
import { useMessages } from "../../../providers/hooks/useMessages.ts";
import { isComposing } from "../../../services/util/isComposing.ts";
import { toComparable } from "../../../services/util/typedText.ts";
import { Button } from "../../../ui/controls/Button.tsx";
import { Input } from "../../../ui/controls/TextFields.tsx";
import { SettingsRow } from "../../../ui/settings/SettingsRow.tsx";

/** Notes in which one of these words stands are left out of lists. */
export function MutedWordsEditor() {
  const t = useMessages();
  const id = useId();
  const { mutedWords, setMutedWords } = useContentPolicy();
  const [text, setText] = useState("");
  // As it was typed: "I" is the capital of two letters, and which one is meant shows only in a comparison.
  const word = text.trim();
  const isNew = toComparable(word) !== "" && !mutedWords.map(toComparable).includes(toComparable(word));

  function handleAdd() {
    if (!isNew) return;
    setMutedWords([...mutedWords, word]);
    setText("");
  }
  return (
    <SettingsRow layout="stacked" title={t("Muted words")} htmlFor={id}>
      <div className="muted-words-field">
        <Input
          id={id}
          placeholder={t("Add muted word")}
          autoCapitalize="none"
          dir="auto"
          value={text}
          onChange={({ target }) => setText(target.value)}
          onKeyDown={(event) => {
            // An input method confirms its word with Enter, too.
            if (event.key !== "Enter" || isComposing(event.nativeEvent)) return;
            event.preventDefault();
            handleAdd();
          }}
        />
        <Button variant="secondary" size="icon" aria-label={t("Add")} disabled={!isNew} onClick={handleAdd}>
          <Plus aria-hidden />
        </Button>
      </div>
      {mutedWords.length > 0 && (
        <ul className="muted-words">
          {mutedWords.map((muted) => (
            <li key={muted}>
              <span dir="auto">{muted}</span>
              <Button
                variant="ghost"
                size="icon"
                aria-label={`${t("Remove")}: ${muted}`}
                onClick={() => setMutedWords(mutedWords.filter((other) => other !== muted))}
              >
                <X aria-hidden />
              </Button>
            </li>
          ))}
        </ul>
      )}
    </SettingsRow>
  );
}
