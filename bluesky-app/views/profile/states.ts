/*
 * Holds what the profile page shows in place of a profile: a skeleton, a request to sign in, or an
 * error. Errors split in two, depending on whether the server refused with status 400 or something
 * else went wrong.
 */
import { html, type TemplateResult } from "lit-html";
import { ApiError } from "../../network/api.ts";
import { loadErrorTemplate } from "../../ui/controls/loadError.ts";
import { postFeedTemplate } from "../../ui/posts/postFeed.ts";

/** What the server says of an account that it can't show. */
function getNotFoundMessage(body: { error?: string; message?: string } | null): string {
  // The message is compared before the codes. A refusal with no body, or with a code not named
  // here, ends at "Profile not found".
  if (body?.message === "Error: actor must be a valid did or a handle") return "Invalid handle";
  if (body?.error === "AccountTakedown") return "Account has been suspended";
  if (body?.error === "AccountDeactivated") return "Account is deactivated";
  return "Profile not found";
}

const notFoundTemplate = (message: string) => loadErrorTemplate(message, { heading: "Not Found" });

/** Another try does not bring back what the server says is not there. */
export const isMissingProfile = (error: unknown): error is ApiError =>
  error instanceof ApiError && error.status === 400;

/** For a name that nobody has, before any server is asked for its profile. */
export const unknownHandleTemplate = (): TemplateResult => notFoundTemplate("Invalid handle");

/**
 * A 400 with "AccountDeactivated" gives "Account is deactivated" under "Not Found". A lost
 * connection or a status such as 500 gives the general text, and the error is passed along.
 */
export function profileErrorTemplate(error: unknown): TemplateResult {
  if (isMissingProfile(error)) return notFoundTemplate(getNotFoundMessage(error.data));
  return loadErrorTemplate("There was an error loading the profile.", { error });
}

export function signInRequiredTemplate({ onGoBack }: { onGoBack: () => unknown }): TemplateResult {
  return html`<div class="empty-state">
    <h2>Sign-In Required</h2>
    <p>This account has requested that users sign in to view their profile.</p>
    <button type="button" class="rounded-button" @click=${() => onGoBack()}>Go back</button>
  </div>`;
}

/**
 * Uses the class names of the real page, and aria-hidden keeps the empty card from being read
 * aloud.
 */
export function profileSkeletonTemplate(): TemplateResult {
  return html`<div class="profile-container" aria-busy="true">
    <div class="profile-card" aria-hidden="true">
      <div class="profile-banner"></div>
      <div class="profile-card-body">
        <div class="profile-top-row"><div class="profile-avatar"><div class="skeleton skeleton-avatar"></div></div></div>
        <div class="profile-skeleton-lines">
          <div class="skeleton skeleton-line"></div>
          <div class="skeleton skeleton-line"></div>
          <div class="skeleton skeleton-line"></div>
        </div>
      </div>
    </div>
    <div class="profile-tabs"></div>
    ${postFeedTemplate({ feed: null })}
  </div>`;
}
