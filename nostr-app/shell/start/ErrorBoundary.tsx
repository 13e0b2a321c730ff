import { RefreshCw } from "lucide-react";
import { Component, type ErrorInfo, type ReactNode } from "react";
import { copyText } from "../../providers/copyText.ts";
import { CLIENT_SITE_URL, ISSUE_TRACKER_URL, MAKER_AUTHOR_PUBKEY } from "../../services/constants/urls.ts";
import { toProfile } from "../../services/links.ts";
import { Button } from "../../ui/controls/Button.tsx";
import "./ErrorBoundary.css";

interface ErrorBoundaryState {
  hasError: boolean;
  error?: unknown;
}

/**
 * Around each page, so that the others go on, and around the whole client. What fails here can only be cured by loading
 * everything again.
 */
export class ErrorBoundary extends Component<{ children: ReactNode }, ErrorBoundaryState> {
  override state: ErrorBoundaryState = { hasError: false };

  static getDerivedStateFromError(error: unknown): ErrorBoundaryState {
    return { hasError: true, error };
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo): void {
    console.error("ErrorBoundary caught an error:", error, componentStack);
  }

  override render(): ReactNode {
    const { hasError, error } = this.state;
    return hasError ? (
      <ErrorPage message={error instanceof Error ? error.message : ""} />
    ) : (
      this.props.children
    );
  }
}

/** In English: the texts themselves may be what has failed. */
function ErrorPage({ message }: { message: string }) {
  return (
    <div className="error-page" role="alert">
      <h1>Oops, something went wrong.</h1>
      <p>
        Sorry for the inconvenience. If you don't mind helping, you can{" "}
        <a href={ISSUE_TRACKER_URL} target="_blank" rel="noopener noreferrer">
          submit an issue on GitHub
        </a>{" "}
        with the error details, or{" "}
        <a href={CLIENT_SITE_URL + toProfile(MAKER_AUTHOR_PUBKEY)} target="_blank" rel="noopener noreferrer">
          mention me
        </a>
        . Thank you for your support!
      </p>
      {message && (
        <>
          <Button variant="secondary" onClick={() => copyText(message)}>
            Copy Error Message
          </Button>
          <pre>Error: {message}</pre>
        </>
      )}
      <Button onClick={() => window.location.reload()}>
        <RefreshCw aria-hidden />
        Reload Page
      </Button>
    </div>
  );
}
