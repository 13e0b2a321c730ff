import { MastoHttpError } from "masto";
import { clientApi } from "../../core/api/clients.ts";
import { getReason } from "../../core/api/getReason.ts";
import { isMissing } from "../../core/api/isMissing.ts";
import { UnnamedPageError } from "../../core/api/paginator.ts";
import { isRateLimited } from "../../core/api/rateLimits.ts";
import { VisitorRefusedError } from "../../core/api/restHttp.ts";
import { t } from "../../core/i18n/t.ts";
import { TryAgain } from "../../core/kit/TryAgain.tsx";

export interface FailedLoadProps {
  text: string | undefined;
  error: unknown;
  /** What it means that the server knows of none; as a rule the one thing is gone. */
  missingText?: string;
  onRetry: () => void;
}

/** What keeps another try from helping, as far as the server has said so */
function describeObstacle({ error, missingText }: FailedLoadProps): string | undefined {
  if (isMissing(error)) return missingText ?? t("It doesn't exist, or only some people may see it.");
  if (error instanceof VisitorRefusedError) return t("Login required to see posts from this server.");
  if (error instanceof UnnamedPageError) return t("Your server can't do this.");
  if (!(error instanceof MastoHttpError)) return undefined;
  // A login that is disabled or still lacks a confirmed address, say.
  if (error.statusCode === 403) return getReason(error);
  return error.statusCode === 429 && isRateLimited(clientApi().instance) ? getReason(error) : undefined;
}

/** Stands where the one thing that a page is about could not be loaded, or isn't there. */
export const FailedLoad = (props: FailedLoadProps) => {
  const obstacle = describeObstacle(props);
  return (
    <div class="state" role="alert">
      <p>{props.text}</p>
      {obstacle && <p>{obstacle}</p>}
      <TryAgain onRetry={props.onRetry} />
    </div>
  );
};
