import { Minus, Plus, X } from "lucide-react";
import { useState } from "react";
import { useMessages } from "../../providers/hooks/useMessages.ts";
import {
  DEFAULT_OPERATOR_ORIGINS,
  hostOfUrl,
  MIN_CUSTODY_OPERATORS,
  normalizeOperatorUrl,
} from "../../services/custody/operators.ts";
import { isComposing } from "../../services/util/isComposing.ts";
import { Button } from "../../ui/controls/Button.tsx";
import { TextField } from "../forms/TextField.tsx";
import "./CustodyOptions.css";

export interface OperatorListEditorProps {
  operators: readonly string[];
  onOperatorsChange: (operators: string[]) => void;
  threshold: number;
  onThresholdChange: (threshold: number) => void;
  disabled?: boolean;
}

const clampThreshold = (threshold: number, operatorCount: number) =>
  Math.max(MIN_CUSTODY_OPERATORS, Math.min(threshold, operatorCount));

type ListProps = Pick<OperatorListEditorProps, "operators" | "onOperatorsChange" | "disabled">;

function AddOperator({ operators, onOperatorsChange, disabled }: ListProps) {
  const t = useMessages();
  const [text, setText] = useState("");
  const [error, setError] = useState<string>();

  function handleChange(newText: string) {
    setText(newText);
    setError(undefined);
  }
  function handleAdd(address: string) {
    let origin: string;
    try {
      origin = normalizeOperatorUrl(address);
    } catch {
      setError(t("Invalid URL"));
      return;
    }
    if (operators.includes(origin)) {
      setError(t("This operator is already added"));
      return;
    }
    handleChange("");
    onOperatorsChange([...operators, origin]);
  }
  const recommended = DEFAULT_OPERATOR_ORIGINS.filter((origin) => !operators.includes(origin));
  return (
    <>
      <TextField
        placeholder={t("Add operator URL")}
        inputMode="url"
        value={text}
        onChange={handleChange}
        error={error}
        disabled={disabled}
        onKeyDown={(event) => {
          // An input method confirms its word with Enter, too.
          if (event.key !== "Enter" || isComposing(event.nativeEvent)) return;
          event.preventDefault();
          if (text.trim()) handleAdd(text);
        }}
        end={
          <Button variant="ghost" disabled={disabled || !text.trim()} onClick={() => handleAdd(text)}>
            {t("Add")}
          </Button>
        }
      />
      {recommended.length > 0 && (
        <div className="operator-suggestions">
          <span>{t("Recommended")}</span>
          {recommended.map((origin) => (
            <Button
              key={origin}
              variant="outline"
              size="sm"
              disabled={disabled}
              onClick={() => handleAdd(origin)}
            >
              <Plus />
              {hostOfUrl(origin)}
            </Button>
          ))}
        </div>
      )}
    </>
  );
}

function OperatorRows({ operators, onOperatorsChange, disabled }: ListProps) {
  const t = useMessages();
  return (
    <ul className="operator-list">
      {operators.map((operator) => (
        <li key={operator}>
          <span>{hostOfUrl(operator)}</span>
          <Button
            variant="ghost"
            size="icon"
            title={t("Remove")}
            aria-label={`${t("Remove")} ${hostOfUrl(operator)}`}
            disabled={disabled || operators.length <= MIN_CUSTODY_OPERATORS}
            onClick={() => onOperatorsChange(operators.filter((other) => other !== operator))}
          >
            <X />
          </Button>
        </li>
      ))}
    </ul>
  );
}

function ThresholdStepper({ operators, threshold, onThresholdChange, disabled }: OperatorListEditorProps) {
  const t = useMessages();
  const total = operators.length;
  return (
    <div className="operator-threshold">
      <h3>{t("Signing threshold")}</h3>
      <div>
        <Button
          variant="outline"
          size="icon"
          aria-label="−"
          disabled={disabled || threshold <= MIN_CUSTODY_OPERATORS}
          onClick={() => onThresholdChange(clampThreshold(threshold - 1, total))}
        >
          <Minus />
        </Button>
        <output>{threshold}</output>
        <Button
          variant="outline"
          size="icon"
          aria-label="+"
          disabled={disabled || threshold >= total}
          onClick={() => onThresholdChange(clampThreshold(threshold + 1, total))}
        >
          <Plus />
        </Button>
        <span>{t("of {{total}} operators are enough to sign", { total })}</span>
      </div>
    </div>
  );
}

/** Who holds the shards of a key, and how many of them sign together. */
export function OperatorListEditor(props: OperatorListEditorProps) {
  const t = useMessages();
  const { onOperatorsChange, threshold, onThresholdChange } = props;

  function handleChange(operators: string[]) {
    onOperatorsChange(operators);
    if (threshold > operators.length) onThresholdChange(clampThreshold(threshold, operators.length));
  }
  return (
    <section className="operator-list-editor">
      <h3>{t("Operators")}</h3>
      <p className="custody-hint">
        {t(
          "Independent servers that each hold a shard of your private key, so no single operator can sign on its own.",
        )}
      </p>
      <OperatorRows {...props} onOperatorsChange={handleChange} />
      <AddOperator {...props} onOperatorsChange={handleChange} />
      <ThresholdStepper {...props} />
    </section>
  );
}
