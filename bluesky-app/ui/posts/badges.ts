/*
 * Draws the small marks beside names and posts: verification, automated accounts, labels, plugin
 * badges and who may reply. Each template works from the data it is given and returns nothing, or
 * leaves a part out, when there is nothing to show. Explanations open in dialogs whose modules are
 * imported at the click, so drawing a badge does not load them. Badges that are buttons stop their
 * click from bubbling, as they sit inside rows and posts that react to clicks themselves.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import "./plugin-slot.ts";
import {
  cdnImageUrl,
  getLabelNameAndDescription,
  getThreadgateAllowSettings,
  isAutomatedAccount,
} from "../../core/dataHelpers.ts";
import {
  automatedAccountIconTemplate,
  globeIconTemplate,
  usersIconTemplate,
  verifiedCheckIconTemplate,
  verifierCheckIconTemplate,
} from "../../core/icons.ts";
import { linkToLabeler } from "../../core/navigation.ts";
import { withModule } from "../../core/utils.ts";
import type { LabelDecision, PostView, Profile } from "../../core/wire.ts";
import type { PostPlugins } from "../drawing/collaborators.ts";

/** More than anybody has. A labeler can put thousands on a post, and nothing else would be seen. */
const MAX_LABELS = 50;

/** The last ones of each labeler, so that none can push out what another warns of. */
function boundLabels(labels: readonly LabelDecision[]): LabelDecision[] {
  // Counts per labeler while walking from the end. If one labeler has 60 labels, its last 50 are
  // kept and its first 10 dropped, whatever the others have. The second reverse restores the
  // original order; toReversed makes a copy, so the caller's array is left as it was.
  const counts = new Map<string, number>();
  return labels
    .toReversed()
    .filter(({ label }) => {
      const count = (counts.get(label.src) ?? 0) + 1;
      counts.set(label.src, count);
      return count <= MAX_LABELS;
    })
    .reverse();
}

type Verifiable = Pick<Profile, "verification">;

/**
 * Separates what kind of badge an account would get from whether it gets one at all. An account
 * without verification data is a default one that is not verified.
 */
function getVerificationState(profile: Verifiable | null | undefined): {
  role: "verifier" | "default";
  isVerified: boolean;
} {
  const verification = profile?.verification;
  const isVerified = verification?.verifiedStatus === "valid";
  switch (verification?.trustedVerifierStatus) {
    case "valid":
      // A valid verifier counts as verified even if nobody has verified it, so verifiedStatus is
      // ignored here.
      return { role: "verifier", isVerified: true };
    case "invalid":
      // The account keeps the verifier's look, but the badge shows only if its own verification is
      // valid.
      return { role: "verifier", isVerified };
    default:
      return { role: "default", isVerified };
  }
}

export function verificationBadgeTemplate({
  profile,
}: {
  profile: Verifiable | null | undefined;
}): TemplateResult | typeof nothing {
  const { role, isVerified } = getVerificationState(profile);
  if (!isVerified) return nothing;
  return role === "verifier"
    ? html`<span class="verification-badge verifier-badge" role="img" title="Trusted Verifier" aria-label="Trusted Verifier">${verifierCheckIconTemplate()}</span>`
    : html`<span class="verification-badge" role="img" title="Verified" aria-label="Verified">${verifiedCheckIconTemplate()}</span>`;
}

/**
 * The badge may lie inside a link or a clickable row. preventDefault keeps the link from being
 * followed, and stopPropagation keeps handlers further out from seeing the click.
 */
function explainAutomatedAccount(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
  // The promise is dropped on purpose with void, since a click handler has nobody to hand it to.
  void withModule(
    () => import("../modals/alertModal.ts"),
    ({ alertModal }) =>
      alertModal("This account has been marked as automated by its owner.", {
        title: "Automated account",
        confirmButtonText: "Okay",
      }),
  );
}

export function automatedAccountBadgeTemplate({
  profile,
}: {
  profile: Pick<Profile, "labels">;
}): TemplateResult | typeof nothing {
  if (!isAutomatedAccount(profile)) return nothing;
  return html`<button
    type="button"
    class="automated-account-badge"
    title="Automated Account"
    aria-label="Automated Account"
    @click=${explainAutomatedAccount}
  >${automatedAccountIconTemplate()}</button>`;
}

function labelBadgeTemplate({ labelDefinition, labeler }: LabelDecision): TemplateResult {
  // The labeler can be missing from a decision. The badge then shows the fallback image and is a
  // plain span, because there is no page to link to.
  const avatar = labeler?.creator.avatar;
  const content = html`<img
      src=${avatar ? cdnImageUrl(avatar) : "/img/labeler-avatar-fallback.svg"}
      alt=${labeler?.creator.handle ?? "Labeler avatar"}
      loading="lazy"
    /><span>${getLabelNameAndDescription(labelDefinition, "en").name}</span>`;
  return labeler
    ? html`<a class="label-badge" href=${linkToLabeler(labeler)}>${content}</a>`
    : html`<span class="label-badge">${content}</span>`;
}

/** The labels of an author or a post, followed by what plugins have to say about the account. */
export function authorBadgesTemplate({
  badgeLabels = [],
  did,
  pluginService,
}: {
  badgeLabels?: LabelDecision[] | null | undefined;
  did?: string | null | undefined;
  pluginService?: PostPlugins | null | undefined;
}): TemplateResult {
  // The default for badgeLabels covers undefined but not null, hence the optional chaining here.
  // The outer div is drawn even when both parts are empty, so callers that want no empty box check
  // beforehand.
  return html`<div class="author-badges">
    ${badgeLabels?.length ? html`<div class="label-badges">${boundLabels(badgeLabels).map(labelBadgeTemplate)}</div>` : nothing}
    ${
      pluginService
        ? html`<plugin-slot name="author-badges" .pluginService=${pluginService} context-did=${did ?? ""}></plugin-slot>`
        : nothing
    }
  </div>`;
}

/** Who may reply to a post, in a few words; a click tells more. */
export function whoCanReplyBadgeTemplate({ post }: { post: PostView }): TemplateResult {
  const settings = getThreadgateAllowSettings(post);
  // An array means a set of rules, so some people can reply. Any other answer is a single object
  // whose type is the key used below.
  const type = Array.isArray(settings) ? "some" : settings.type;
  const text = {
    everybody: "Everybody can reply",
    nobody: "Replies disabled",
    some: "Some people can reply",
  }[type];
  // A click opens the details and goes no further, so the post around the badge does not open as
  // well.
  return html`<button
    type="button"
    class="who-can-reply-badge"
    @click=${(event: Event) => {
      event.stopPropagation();
      void withModule(
        () => import("./whoCanReplyModal.ts"),
        ({ WhoCanReplyModal }) => WhoCanReplyModal.open({ post }),
      );
    }}
  >${type === "everybody" ? globeIconTemplate() : usersIconTemplate()}<span>${text}</span></button>`;
}
