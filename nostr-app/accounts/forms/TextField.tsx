import { type ComponentProps, type ReactNode, useId } from "react";
import { getFieldDirection } from "../../ui/controls/getFieldDirection.ts";
import { joinClasses } from "../../ui/joinClasses.ts";
import "./TextField.css";

export interface TextFieldProps extends Omit<ComponentProps<"input">, "onChange" | "children"> {
  /** Stands over the field; without it the placeholder names the field. */
  label?: ReactNode;
  value: string;
  onChange?: (text: string) => void;
  /** What is wrong with the text, under the field. */
  error?: string | undefined;
  /** Hides what is typed, and keeps it out of the browser's memory. */
  isSecret?: boolean;
  /** A control inside the field, at its end. */
  end?: ReactNode;
}

export function TextField(props: TextFieldProps) {
  const { label, error, isSecret = false, end, onChange, className, ...inputProps } = props;
  const id = useId();
  const errorId = `${id}-error`;
  return (
    <div className={joinClasses("text-field", className)}>
      {label && <label htmlFor={id}>{label}</label>}
      <div className="text-field-box">
        <input
          id={id}
          type={isSecret ? "password" : "text"}
          autoComplete="off"
          autoCapitalize="none"
          autoCorrect="off"
          spellCheck={false}
          aria-label={label ? undefined : inputProps.placeholder}
          aria-invalid={error ? true : undefined}
          aria-describedby={error ? errorId : undefined}
          onChange={({ target }) => onChange?.(target.value)}
          {...inputProps}
          dir={getFieldDirection(inputProps)}
        />
        {end}
      </div>
      {error && (
        <p id={errorId} className="text-field-error" role="alert">
          {error}
        </p>
      )}
    </div>
  );
}
