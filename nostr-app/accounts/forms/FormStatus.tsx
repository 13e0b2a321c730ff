import { LoaderCircle } from "lucide-react";
import "./FormStatus.css";

export interface FormStatusProps {
  /** What the form is doing. */
  progress?: string | undefined;
  /** Why it could not do it. */
  error?: string | undefined;
}

/** The line of a form that tells how far it has got, or what went wrong. */
export function FormStatus({ progress, error }: FormStatusProps) {
  if (progress) {
    return (
      <p className="form-status" role="status">
        <LoaderCircle className="form-status-spinner" aria-hidden />
        {progress}
      </p>
    );
  }
  if (!error) return null;
  return (
    <p className="form-status" data-error role="alert">
      {error}
    </p>
  );
}
