import { TryAgain, type TryAgainProps } from "../../core/kit/TryAgain.tsx";
import "./FailedReload.css";

export interface FailedReloadProps extends Pick<TryAgainProps, "onRetry"> {
  text: string | undefined;
}

/** Stands above a list that could not be loaded anew, so that nobody takes what stays there for the newest. */
export const FailedReload = ({ text, onRetry }: FailedReloadProps) => (
  <div class="failed-reload" role="alert">
    <span>{text}</span>
    <TryAgain class="btn plain small" onRetry={onRetry} />
  </div>
);
