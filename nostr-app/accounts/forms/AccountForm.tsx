import type { ComponentProps, ReactNode } from "react";
import { joinClasses } from "../../ui/joinClasses.ts";
import "./AccountForm.css";

export interface AccountFormProps extends Omit<ComponentProps<"form">, "title" | "onSubmit"> {
  title?: ReactNode;
  intro?: ReactNode;
  /** The buttons at the end; the last one sends the form. */
  actions: ReactNode;
  onSubmit?: () => void;
}

/** One step of a login or of a dialog about an account: heading, fields, buttons. Enter sends it. */
export function AccountForm({
  title,
  intro,
  actions,
  onSubmit,
  className,
  children,
  ...props
}: AccountFormProps) {
  return (
    <form
      className={joinClasses("account-form", className)}
      noValidate
      onSubmit={(event) => {
        event.preventDefault();
        // A form can stand inside another one's part of the page.
        event.stopPropagation();
        onSubmit?.();
      }}
      {...props}
    >
      {(title || intro) && (
        <header className="account-form-head">
          {title && <h2>{title}</h2>}
          {intro && <p>{intro}</p>}
        </header>
      )}
      {children}
      <div className="account-form-actions">{actions}</div>
    </form>
  );
}
